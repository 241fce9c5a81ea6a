import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

Ground {
    id: sheet
    width: 616
    property bool ready: false
    Component.onCompleted: ready = true

    ProtectionPage {
        Layout.fillWidth: true
        Layout.margins: -20
        implicitHeight: 96
        route: ProtectionRoute.Sites
        buttons: HeaderButton { text: "Clear"; symbol: "trash"; destructive: true }
    }
    RowLayout {
        spacing: 14
        Repeater {
            model: [
                { kind: ProtectionGlyph.Check, color: "green", tint: "greenTint" },
                { kind: ProtectionGlyph.Alert, color: "red", tint: "redTint" },
                { kind: ProtectionGlyph.Outline, color: "textTertiary", tint: "subtleFill" }
            ]
            Rectangle {
                required property var modelData
                width: 46; height: 46; radius: 16
                color: ProtectionPalette[modelData.tint]
                ProtectionGlyph {
                    anchors.centerIn: parent
                    kind: modelData.kind
                    color: ProtectionPalette[modelData.color]
                    cut: ProtectionPalette.card
                }
            }
        }
        Item { Layout.fillWidth: true }
        ProtectionSettingsButton {}
        ProtectionSegments { Layout.preferredWidth: 240; value: true }
    }
    ProtectionSectionTitle { text: "Categories"; trailing: "Today"; Layout.fillWidth: true }
    GridLayout {
        columns: 2
        columnSpacing: 12
        rowSpacing: 12
        Repeater {
            model: protectionKinds
            ProtectionCard {
                id: card
                required property protectionKindStyle modelData
                required property int index
                readonly property color ink: ProtectionPalette[modelData.color]
                Layout.fillHeight: true
                Layout.fillWidth: true
                ColumnLayout {
                    width: parent.width
                    spacing: 8
                    RowLayout {
                        spacing: 12
                        Rectangle {
                            width: 40; height: 40; radius: 12
                            color: Qt.alpha(card.ink, 0.13)
                            Symbol { anchors.centerIn: parent; name: card.modelData.icon; size: 17; color: card.ink }
                        }
                        ColumnLayout {
                            spacing: 2
                            Label { text: localized(card.modelData.title); font.pixelSize: 17; font.weight: Font.Bold }
                            Label { Layout.fillWidth: true; text: localized(card.modelData.sub); font.weight: Font.Medium; color: ProtectionPalette.textSecondary }
                        }
                    }
                    ProtectionWeekChart {
                        Layout.fillWidth: true
                        visible: card.index < 2
                        values: card.index ? [0, 1, 0, 3, 2] : [120, 310, 90, 0, 1800, 1240, 1530]
                        labels: card.index ? ["Tu", "We", "Th", "Fr", "Today"] : ["Su", "Mo", "Tu", "We", "Th", "Fr", "Today"]
                        color: card.ink
                    }
                }
            }
        }
    }
    ProtectionFootnote { Layout.fillWidth: true; text: "What is blocked is counted on this computer and added up by the service, so that all your devices show the same." }
    Item { implicitHeight: 70; Layout.fillWidth: true
        ProtectionToastView { value: sheet.ready ? { title: "Site allowed", domain: "example.com" } : null }
    }
}
