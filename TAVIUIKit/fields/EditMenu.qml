import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Gives the field that it stands in a menu under the right mouse button, and under a finger that rests on it.
MouseArea {
    id: area

    readonly property var field: parent
    property bool opened: false

    anchors.fill: parent
    acceptedButtons: Qt.RightButton
    cursorShape: Qt.IBeamCursor
    onClicked: (factory.createObject(area) as T.Menu).popup()

    Instantiator {
        id: fingers
        TapHandler {
            property T.Menu menu
            property int start
            property int end

            parent: area.field
            enabled: area.visible
            acceptedDevices: PointerDevice.TouchScreen
            // Or Qt 6.4 asks for a pressed button, of a finger too.
            acceptedButtons: Qt.NoButton
            onLongPressed: {
                menu = factory.createObject(area) as T.Menu
                menu.popup(point.position)
            }
            onPressedChanged: {
                // What is selected goes when the finger does.
                if (!pressed && menu && start < end)
                    Qt.callLater(area.field.select, start, end) // qmllint disable type
                start = area.field.selectionStart
                end = area.field.selectionEnd
            }
        }
    }
    component Entry: T.MenuItem {
        id: entry
        implicitHeight: enabled ? 28 : 0
        visible: enabled
        contentItem: Label {
            leftPadding: 9
            rightPadding: 9
            text: entry.text
            color: entry.highlighted ? "white" : Theme.primaryText
            verticalAlignment: Text.AlignVCenter
            Accessible.ignored: true
        }
        background: Rectangle {
            radius: 6
            color: entry.highlighted ? Theme.readable(Theme.accentFill, "white") : "transparent"
        }
    }
    Component {
        id: factory
        T.Menu {
            id: menu

            // Or below a field at the window's edge, it would be cut.
            margins: 4
            padding: 5
            implicitWidth: 180
            implicitHeight: implicitContentHeight + topPadding + bottomPadding
            onVisibleChanged: area.opened = visible
            onClosed: {
                area.field.forceActiveFocus(Qt.PopupFocusReason)
                // Qt 6.4 doesn't tell the handler that the finger has left the menu. It would hear no
                // other, even after being disabled.
                fingers.model = 0
                fingers.model = 1
                destroy()
            }

            Entry {
                text: localized("edit_cut")
                enabled: area.field.selectedText && !area.field.readOnly && !area.field.echoMode
                onTriggered: area.field.cut()
            }
            Entry {
                text: localized("copy")
                enabled: area.field.selectedText && !area.field.echoMode
                onTriggered: area.field.copy()
            }
            Entry {
                text: localized("edit_paste")
                enabled: area.field.canPaste
                onTriggered: area.field.paste()
            }
            Entry {
                text: localized("edit_select_all")
                enabled: area.field.length
                onTriggered: area.field.selectAll()
            }
            contentItem: ListView {
                implicitHeight: contentHeight
                model: menu.contentModel
                currentIndex: menu.currentIndex
                interactive: false
            }
            background: Rectangle {
                radius: 10
                color: Theme.raisedFill
                border.color: Theme.outline
                Shadow { offset: 5 }
            }
        }
    }
}
