import QtQuick
import QtQuick.Window
import TAVIUIKit

/// A screen that belongs to its window and comes before it. It takes the size of its content within what the
/// window has; a window smaller than the minimum gives it a window of its own.
///
///     Sheet {
///         value: viewModel.showsHistory
///         title: "Speed tests"
///         minimumWidth: 560
///         onDismissed: viewModel.showsHistory = false
///         SpeedTestHistoryView {}
///     }
ModalLayer {
    id: sheet

    /// With a title comes a header and its button to close.
    property string title
    property real minimumWidth: 0
    property real minimumHeight: 0
    property real idealWidth: 0
    property real idealHeight: 0
    default property Component content

    /// The first heading in the item, for a screen reader.
    function headingIn(item) {
        if (item instanceof Label && item.Accessible.role === Accessible.Heading)
            return item.text
        return Array.from(item.visibleChildren).reduce((heading, child) => heading || headingIn(child), "")
    }

    dimming: 0.45

    body: Item {
        id: place

        readonly property real margin: 16
        // Decided once: what was typed would be lost with the screen.
        Component.onCompleted: {
            // A window that is just opening has not told its items their size yet.
            const fits = sheet.minimumWidth <= (width || sheet.Window.width) && sheet.minimumHeight <= (height || sheet.Window.height)
            ;(fits ? within : apart).active = true
        }

        Loader {
            id: within
            readonly property real wanted: Math.max(sheet.idealWidth || (item?.implicitWidth ?? 0), sheet.minimumWidth)
            /// Too wide for a margin, it rests on the lower edge.
            readonly property bool wide: sheet.minimumWidth > place.width - 2 * place.margin

            active: false
            visible: active
            focus: true
            x: (place.width - width) / 2
            y: wide ? place.height - height : (place.height - height) / 2
            width: wide ? place.width : Math.min(wanted, place.width - 2 * place.margin)
            height: Math.min(Math.max(sheet.idealHeight || (item?.implicitHeight ?? 0), sheet.minimumHeight), place.height - 2 * place.margin)
            transform: Translate { y: (1 - sheet.presence) * 40 }
            sourceComponent: page

            Rectangle {
                anchors.fill: parent
                anchors.bottomMargin: within.wide && !sheet.radius ? -radius : 0
                z: -1
                radius: sheet.radius || 16
                color: Theme.cardBackground
                border.width: within.wide ? 0 : 1
                border.color: Theme.outline
                Shadow { blur: 32; offset: 12 }
                MouseArea { anchors.fill: parent }
            }
        }
        Loader {
            id: apart
            active: false
            sourceComponent: Window {
                readonly property size room: DesktopServices.roomFor(sheet)

                title: sheet.title
                flags: Qt.Dialog
                modality: Qt.WindowModal
                color: sheet.Theme.cardBackground
                width: Math.min(Math.max(sheet.idealWidth || screen.implicitWidth, minimumWidth), room.width)
                height: Math.min(Math.max(sheet.idealHeight || screen.implicitHeight, minimumHeight), room.height)
                minimumWidth: Math.min(sheet.minimumWidth, room.width)
                minimumHeight: Math.min(sheet.minimumHeight, room.height)
                // It would stand before a layer that covers the sheet, and keep the person from answering that.
                visible: !!sheet.value && !sheet.isCovered
                onClosing: close => {
                    close.accepted = !sheet.value
                    sheet.dismiss()
                }

                Loader {
                    id: screen
                    anchors.fill: parent
                    focus: true
                    Theme.dark: sheet.Theme.dark
                    LayoutMirroring.enabled: sheet.LayoutMirroring.enabled
                    LayoutMirroring.childrenInherit: true
                    Keys.onEscapePressed: sheet.dismiss()
                    Keys.onPressed: event => event.accepted = Keyboard.scroll(screen, event.key)
                    sourceComponent: page
                }
            }
        }
        Component {
            id: page
            FocusScope {
                focus: true
                implicitWidth: Math.max(screen.implicitWidth, header.visible ? 320 : 0)
                implicitHeight: screen.implicitHeight + screen.y
                Accessible.role: Accessible.Dialog
                Accessible.name: sheet.title || sheet.headingIn(screen)
                PageHeader {
                    id: header
                    visible: sheet.title
                    width: parent.width
                    title: sheet.title
                    closable: true
                    onClosed: sheet.dismiss()
                }
                Loader {
                    id: screen
                    y: header.visible ? header.height - 8 : 0
                    width: parent.width
                    height: parent.height - y
                    focus: true
                    clip: true
                    sourceComponent: sheet.content
                }
                Hairline {
                    y: screen.y
                    visible: header.visible && screen.item?.contentY > 0
                }
            }
        }
    }
}
