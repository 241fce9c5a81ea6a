import QtQuick
import TAVIUIKit

/// A Card that is a button. It holds one item, which fills it; its `text` is what assistive technology reads.
Pressable {
    id: card

    property color color: Theme.cardBackground
    property color borderColor: Theme.outline
    property real borderWidth: 1
    property real radius: 14
    default property alias content: card.contentItem

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    padding: 16
    opacity: enabled ? 1 : 0.45

    background: Rectangle {
        color: card.color
        radius: card.radius
        border.width: card.borderWidth
        border.color: card.borderColor
        Highlight { control: card; radius: card.radius }
        FocusRing { control: card }
    }
}
