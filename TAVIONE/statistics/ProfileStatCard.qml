import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Connected time and traffic, in all and today, of one configuration or of all together.
Card {
    id: card

    property string name
    property string owner
    property var figures: []
    /// Shows where name and figures are about to be.
    property bool isPlaceholder: false

    width: parent?.width ?? 0
    radius: 16
    borderWidth: isPlaceholder ? 1 : 2
    Accessible.role: Accessible.Grouping
    Accessible.name: name

    contentItem: ColumnLayout {
        spacing: 12
        Placeholder { visible: card.isPlaceholder; implicitHeight: 16 }
        Label {
            Layout.fillWidth: true
            // The first card has a button in this corner.
            Layout.maximumWidth: card.availableWidth - 28
            visible: !card.isPlaceholder
            text: card.name
            style: Label.Headline
            lines: 2
        }
        RowLayout {
            Layout.topMargin: -6
            visible: card.owner
            spacing: 5
            Symbol { name: "person.circle"; size: 11; color: Theme.secondaryText }
            Label {
                Layout.fillWidth: true
                text: card.owner
                style: Label.Caption
                color: Theme.secondaryText
                lines: 1
                elide: Text.ElideMiddle
            }
        }
        GridLayout {
            columns: 2
            columnSpacing: 12
            rowSpacing: 12
            Repeater {
                model: [localized("statistics_total_time"), localized("statistics_today"),
                        localized("statistics_total_volume"), localized("statistics_today")]
                StatBoxView {
                    required property string modelData
                    required property int index
                    title: modelData
                    valueText: card.figures[index] ?? ""
                }
            }
        }
    }
}
