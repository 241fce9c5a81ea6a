import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// One category of the protection: its switch, and what it has blocked.
ProtectionCard {
    id: card

    required property protectionCategoryRow modelData
    property var dayLabels: []
    property bool showsSwitch: true
    property bool canChange
    readonly property color ink: ProtectionPalette[modelData.color]

    signal edited(bool value)

    component Caption: Label {
        font.pixelSize: 12
        font.weight: Font.DemiBold
        color: ProtectionPalette.textTertiary
    }
    component Counter: Column {
        property alias title: title.text
        property alias valueText: count.text
        Layout.fillWidth: true
        Layout.preferredWidth: 1
        spacing: 1
        Caption { id: title; width: parent.width; lines: 1 }
        Label { id: count; width: parent.width; font.pixelSize: 21; font.weight: Font.ExtraBold; lines: 1; shrinksTo: 0.7 }
    }

    contentItem: ColumnLayout {
        spacing: 8

        RowLayout {
            // Two lines of the detail fit.
            Layout.minimumHeight: 56
            spacing: 12
            Plate { symbol: card.modelData.symbol; tint: card.ink }
            ProtectionTexts {
                text: card.modelData.title
                title.font.weight: Font.Bold
                detail: card.modelData.detail
                detailLines: 2
                warns: card.modelData.isPending
            }
            ModelSwitch {
                visible: card.showsSwitch
                text: card.modelData.title
                value: card.modelData.isOn
                enabled: card.canChange
                tint: ProtectionPalette.green
                onEdited: value => card.edited(value)
            }
        }
        Rectangle { Layout.fillWidth: true; implicitHeight: 1; color: ProtectionPalette.cardBorder }
        RowLayout {
            spacing: 12
            Counter { title: localized("protection_today"); valueText: card.modelData.today }
            Counter { title: localized("protection_total"); valueText: card.modelData.total }
        }
        Caption { Layout.fillWidth: true; Layout.bottomMargin: -6; text: localized("protection_week") }
        ProtectionWeekChart {
            Layout.fillWidth: true
            Layout.minimumHeight: 88
            values: card.modelData.week
            labels: card.dayLabels
            color: card.ink
        }
    }
}
