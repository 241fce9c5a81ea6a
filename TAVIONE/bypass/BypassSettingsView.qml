import QtQuick
import TAVIONE
import TAVIUIKit

/// The tab of what goes past the tunnel: zones, the person's own domains, and the sites of the catalogue.
Item {
    readonly property bool onScreen: Motion.onScreen

    onOnScreenChanged: if (onScreen) viewModel.refresh()

    BypassSettingsModel { id: viewModel }

    EmptyState {
        readonly property bool isUnreadable: viewModel.face === BypassSettingsModel.Unreadable

        visible: isUnreadable || viewModel.face === BypassSettingsModel.SignedOut
        anchors.centerIn: parent
        width: parent.width - 40
        symbol: isUnreadable ? "exclamationmark.triangle.fill" : "person.circle"
        title: isUnreadable ? localized("bypass_unreadable_title") : localized("account_signed_out")
        text: isUnreadable ? localized("bypass_unreadable") : localized("bypass_signed_out")
        ActionButton {
            visible: viewModel.face === BypassSettingsModel.Unreadable
            text: localized("retry")
            onClicked: viewModel.refresh()
        }
    }
    Row {
        visible: viewModel.face === BypassSettingsModel.Loading
        anchors.centerIn: parent
        spacing: 8
        Spinner { anchors.verticalCenter: parent.verticalCenter }
        Label { text: localized("loading"); color: Theme.secondaryText }
    }
    Timer { id: rearranging; interval: 250 }
    Connections {
        target: viewModel.rows
        function onRowsMoved() { rearranging.restart() }
    }
    LazyList {
        id: list
        visible: viewModel.face === BypassSettingsModel.Editor
        anchors.fill: parent
        anchors.bottomMargin: notice.opacity * (notice.height + 20)
        model: viewModel.rows
        delegate: LazyRow {
            id: row

            required property bypassRow modelData
            readonly property int kind: modelData.kind
            /// Changes with everything that may push the row out of view.
            readonly property real overhang: y + height - list.height
            property real lastY

            function keepFieldInView() {
                if (kind === BypassSettingsModel.NewDomain && Keyboard.isWithin(Window.activeFocusItem, row))
                    list.reveal(row)
            }

            onOverhangChanged: Qt.callLater(keepFieldInView) // qmllint disable type
            // Only the drawing glides: the list's own transitions miss the place of a row whose height changes.
            transform: Translate { id: lag }
            onYChanged: {
                if (rearranging.running && lastY) {
                    glide.from = lag.y + lastY - y
                    glide.restart()
                }
                lastY = y
            }
            heading: BypassSectionHeader { title: row.section }
            footerBusy: kind === BypassSettingsModel.Enable && viewModel.isSyncing
            footer: footerBusy ? localized("bypass_syncing") : modelData.footer

            NumberAnimation { id: glide; target: lag; property: "y"; to: 0; duration: 250; easing.type: Easing.InOutQuad }
            Loader {
                width: parent.width
                sourceComponent: row.kind === BypassSettingsModel.NoZones ? noZones
                    : row.kind === BypassSettingsModel.NewDomain ? newDomain
                    : row.kind === BypassSettingsModel.Domain || row.kind === BypassSettingsModel.Site ? site : plain

                Component {
                    id: plain
                    SwitchRow {
                        text: row.modelData.text
                        detail: row.modelData.detail
                        value: row.modelData.isOn
                        background: null
                        onEdited: viewModel.toggle(row.kind, row.modelData.id)
                    }
                }
                Component {
                    id: noZones
                    FormRow { text: row.modelData.text; busy: viewModel.isSyncing; dimmed: true; background: null }
                }
                Component {
                    id: site
                    BypassSiteRow {
                        site: row.modelData
                        onEdited: viewModel.toggle(row.kind, row.modelData.id)
                        onDeleted: viewModel.remove(row.modelData.id)
                    }
                }
                Component {
                    id: newDomain
                    BypassNewDomainRow { editor: viewModel }
                }
            }
        }
    }
    Banner {
        id: notice
        anchors { left: parent.left; right: parent.right; top: list.bottom; margins: 12; topMargin: 8 }
        visible: opacity > 0
        opacity: viewModel.showsNotice ? 1 : 0
        text: localized("bypass_vpn_active_notice")
        symbol: "info.circle.fill"
        solid: true
        closable: true
        onClosed: viewModel.showsNotice = false
        Behavior on opacity { NumberAnimation { duration: 200; easing.type: Easing.OutCubic } }
    }
}
