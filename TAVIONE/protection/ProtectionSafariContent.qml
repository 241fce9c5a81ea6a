import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The content blocker of the browser: how it stands, and its two switches.
ProtectionPage {
    id: page

    route: ProtectionRoute.Safari

    ProtectionSafariModel { id: viewModel; shown: page.Motion.onScreen }

    ProtectionCard {
        width: parent.width
        topPadding: 18
        bottomPadding: 18
        borderColor: viewModel.failed ? ProtectionPalette.red : ProtectionPalette.cardBorder
        contentItem: RowLayout {
            spacing: 14
            Plate {
                Layout.alignment: Qt.AlignTop
                size: 56
                symbol: viewModel.failed ? "exclamationmark.circle.fill" : "safari"
                tint: viewModel.failed ? ProtectionPalette.red : ProtectionPalette.green
            }
            ColumnLayout {
                spacing: 4
                Label {
                    Layout.fillWidth: true
                    text: viewModel.title
                    font.pixelSize: 20
                    font.weight: Font.Bold
                    color: viewModel.failed ? ProtectionPalette.red : Theme.primaryText
                }
                Label {
                    Layout.fillWidth: true
                    text: viewModel.detail
                    font.pixelSize: 15
                    font.weight: Font.Medium
                    color: ProtectionPalette.textSecondary
                }
                ActionButton {
                    Layout.topMargin: 8
                    visible: viewModel.failed
                    text: localized("protection_sf_retry")
                    kind: ActionButton.Tinted
                    tint: ProtectionPalette.red
                    capsule: true
                    size: 38
                    busy: viewModel.busy
                    onClicked: viewModel.retry()
                }
            }
        }
    }

    ProtectionSectionTitle { width: parent.width; text: localized("protection_sf_blockers") }
    ProtectionCard {
        width: parent.width
        topPadding: 6
        bottomPadding: 6
        contentItem: Column {
            Repeater {
                model: viewModel.blockers
                RowLayout {
                    id: row

                    required property protectionBlockerRow modelData

                    width: parent?.width ?? 0
                    height: 66
                    spacing: 14

                    Plate { size: 42; symbol: row.modelData.symbol; tint: ProtectionPalette[row.modelData.color] }
                    ProtectionTexts {
                        text: row.modelData.title
                        detail: row.modelData.detail
                        detailColor: row.modelData.isOn ? ProtectionPalette.green : ProtectionPalette.orange
                    }
                    ModelSwitch {
                        text: row.modelData.title
                        value: row.modelData.isOn
                        tint: ProtectionPalette.green
                        onEdited: value => viewModel.setOn(row.modelData.blocker, value)
                    }
                }
            }
        }
    }
    ProtectionFootnote { width: parent.width; visible: text; text: viewModel.updated }

    ProtectionSectionTitle { width: parent.width; visible: viewModel.bothOn; text: localized("protection_sf_site_t") }
    ProtectionCard {
        width: parent.width
        visible: viewModel.bothOn
        topPadding: 18
        bottomPadding: 18
        contentItem: Label {
            text: localized("protection_sf_site_mac")
            font.pixelSize: 15
            font.weight: Font.Medium
            lineHeight: 1.15
        }
    }
    ProtectionFootnote { width: parent.width; text: localized("protection_sf_note") }
}
