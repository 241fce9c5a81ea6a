import QtQuick
import TAVIONE
import TAVIUIKit

/// The tab of what goes past the tunnel: zones, the person's own domains, and the sites of the catalogue.
Item {
    readonly property bool onScreen: Motion.onScreen

    onOnScreenChanged: if (onScreen) viewModel.appear()

    BypassSettingsModel { id: viewModel }

    LazyList {
        anchors.fill: parent
        model: viewModel.rows
        move: Transition { NumberAnimation { property: "y"; duration: 250; easing.type: Easing.InOutQuad } }
        moveDisplaced: move
        delegate: LazyRow {
            id: row

            required property bypassRow modelData
            readonly property int kind: modelData.kind

            heading: BypassSectionHeader { title: row.section }
            footerBusy: kind === BypassSettingsModel.Enable && viewModel.isSyncing
            footer: footerBusy ? localized("bypass_syncing") : modelData.footer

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
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 12; topMargin: 8 }
        visible: opacity > 0
        opacity: viewModel.showsNotice ? 1 : 0
        transform: Translate { y: (notice.opacity - 1) * 24 }
        text: localized("bypass_vpn_active_notice")
        symbol: "info.circle.fill"
        solid: true
        closable: true
        onClosed: viewModel.showsNotice = false
        Behavior on opacity { NumberAnimation { duration: 200; easing.type: Easing.OutCubic } }
    }
}
