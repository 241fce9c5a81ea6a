import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// How much was blocked on each of the last days; today, the last, stands out.
RowLayout {
    id: chart

    property var values: []
    property var labels: []
    property color color
    readonly property real whole: Math.max(Math.max(0, ...values) * 1.15, 1)

    implicitHeight: 82
    spacing: 8
    Accessible.role: Accessible.Chart
    Accessible.name: listText(values.map((value, i) => localized("a11y_name_and_value", labels[i] ?? "", value)))

    Repeater {
        model: chart.values
        ColumnLayout {
            id: day

            required property real modelData
            required property int index
            readonly property bool isToday: index === chart.values.length - 1
            readonly property color ink: isToday ? Theme.primaryText : ProtectionPalette.textTertiary

            Layout.alignment: Qt.AlignBottom
            Layout.fillWidth: true
            Layout.preferredWidth: 1
            spacing: 4

            Label {
                Layout.fillWidth: true
                Layout.preferredHeight: 13
                text: day.isToday ? numberText(day.modelData) : ""
                style: Label.Caption
                font.weight: Font.Bold
                color: day.ink
                horizontalAlignment: Text.AlignHCenter
                lines: 1
                shrinksTo: 0.6
                Accessible.ignored: true
            }
            RoundedBar {
                Layout.fillWidth: true
                Layout.preferredHeight: Math.max(4, Math.round(day.modelData / chart.whole * 52))
                rounding: 6
                color: chart.color
                opacity: day.isToday ? 1 : 0.75
            }
            Label {
                Layout.fillWidth: true
                text: chart.labels[day.index] ?? ""
                style: Label.Caption
                font.weight: day.isToday ? Font.Bold : Font.Medium
                color: day.ink
                horizontalAlignment: Text.AlignHCenter
                lines: 1
                shrinksTo: 0.7
                Accessible.ignored: true
            }
        }
    }
}
