import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The traffic of the last thirty days: sum, average, and a bar a day, of which one can be chosen.
Card {
    id: card

    required property trafficChart chart

    radius: 16

    contentItem: Item {
        implicitHeight: column.implicitHeight

        MouseArea {
            anchors { fill: parent; margins: -card.padding }
            onClicked: bars.value = -1
        }
        ColumnLayout {
            id: column
            width: parent.width
            spacing: 12

            Label {
                Layout.fillWidth: true
                text: localized("statistics_30d_title")
                style: Label.Headline
                lines: 1
            }
            RowLayout {
                Layout.bottomMargin: 6
                spacing: 12
                StatBoxView { title: localized("statistics_30d_sum"); valueText: card.chart.sum }
                StatBoxView { title: localized("statistics_30d_avg"); valueText: card.chart.average }
            }
            BarChart {
                id: bars
                objectName: "trafficChart"
                Layout.fillWidth: true
                bars: card.chart.bars
                marks: card.chart.marks
                lastFigure: card.chart.lastFigure
                lastLabel: localized("statistics_30d_today")
                Accessible.name: card.chart.summary
                onEdited: day => value = day

                Column {
                    y: 32
                    width: parent.width
                    visible: bars.isEmpty
                    spacing: 3
                    Label {
                        width: parent.width
                        text: localized("statistics_30d_empty")
                        style: Label.Title3
                        font.weight: Font.DemiBold
                        horizontalAlignment: Text.AlignHCenter
                    }
                    Label {
                        width: parent.width
                        text: localized("statistics_30d_empty_sub")
                        style: Label.Callout
                        color: Theme.secondaryText
                        horizontalAlignment: Text.AlignHCenter
                    }
                }
            }
        }
    }
}
