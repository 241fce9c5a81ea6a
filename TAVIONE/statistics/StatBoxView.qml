import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A figure and its name on a tile; without the figure, its place. Tiles in a layout share the width equally.
Card {
    id: box

    property string title
    property string valueText

    Layout.fillWidth: true
    Layout.preferredWidth: 1
    padding: 12
    radius: 8
    color: Qt.alpha(Theme.raisedFill, Theme.dark ? 0.6 : 1)
    borderWidth: 0

    contentItem: Column {
        spacing: 4
        Label {
            width: parent.width
            text: box.title
            style: Label.Caption
            color: Theme.secondaryText
            lines: 1
        }
        Label {
            width: parent.width
            text: box.valueText
            style: Label.Title3
            font.weight: Font.Bold
            lines: 1
            Placeholder { anchors { left: parent.left; verticalCenter: parent.verticalCenter } visible: !box.valueText; width: 72 }
        }
    }
}
