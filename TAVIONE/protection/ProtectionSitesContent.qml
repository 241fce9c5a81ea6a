import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The sites that were blocked on this computer.
FocusScope {
    id: page

    signal back()

    ProtectionSitesModel { id: viewModel; shown: page.Motion.onScreen }

    ProtectionList {
        id: list
        anchors.fill: parent
        model: viewModel.sites

        header: Column {
            width: list.rowWidth

            ProtectionHeader {
                width: parent.width
                route: ProtectionRoute.Sites
                onBack: page.back()
                HeaderButton {
                    text: localized("protection_sites_clear")
                    symbol: "trash"
                    destructive: true
                    enabled: viewModel.canClear
                    onClicked: viewModel.confirmsClearing = true
                }
            }
            ProtectionSegments {
                width: parent.width
                value: viewModel.week
                onEdited: value => viewModel.week = value
            }
            RowLayout {
                width: parent.width
                spacing: 8
                Symbol {
                    Layout.alignment: Qt.AlignTop
                    Layout.leftMargin: 18
                    Layout.topMargin: 14
                    name: "lock.fill"
                    size: 11
                    color: ProtectionPalette.textTertiary
                }
                ProtectionFootnote {
                    Layout.fillWidth: true
                    leftPadding: 0
                    rightPadding: 0
                    topPadding: 12
                    text: localized("protection_sites_local_mac")
                }
            }
            Label {
                width: parent.width
                visible: viewModel.isEmpty
                topPadding: 56
                text: localized("protection_sites_empty")
                font.pixelSize: 15
                font.weight: Font.Medium
                color: ProtectionPalette.textSecondary
                horizontalAlignment: Text.AlignHCenter
            }
        }

        delegate: ProtectionListRow {
            id: row

            required property protectionSiteRow modelData

            Plate {
                size: 34
                symbol: row.modelData.symbol
                tint: ProtectionPalette[row.modelData.isAllowed ? "textTertiary" : row.modelData.color]
            }
            ProtectionTexts {
                text: row.modelData.domain
                title.color: row.modelData.isAllowed ? ProtectionPalette.textTertiary : Theme.primaryText
                detail: row.modelData.detail
                warns: row.modelData.isHinted
            }
            Loader {
                visible: !row.modelData.isAllowed
                sourceComponent: row.modelData.isLocked ? lock : allow
            }
            Component {
                id: allow
                ActionButton {
                    text: localized("protection_allow")
                    kind: ActionButton.Tinted
                    tint: ProtectionPalette.green
                    capsule: true
                    size: 30
                    enabled: viewModel.canAllow
                    Accessible.description: row.modelData.domain
                    onClicked: viewModel.allow(row.modelData.id, row.modelData.domain)
                }
            }
            Component {
                id: lock
                IconButton {
                    implicitWidth: 36
                    text: localized("protection_sites_no_exception")
                    symbol: "lock.fill"
                    color: ProtectionPalette.textTertiary
                    onClicked: viewModel.pressLock(row.modelData.id)
                }
            }
        }
    }
    AlertDialog {
        value: viewModel.confirmsClearing
        title: localized("protection_sites_clear_q")
        onDismissed: viewModel.confirmsClearing = false
        actions: [
            AlertAction { text: localized("cancel"); cancels: true },
            AlertAction { text: localized("protection_sites_clear"); destructive: true; onTriggered: viewModel.clear() }
        ]
    }
}
