import QtQuick
import TAVIUIKit

/// A quiet word at the foot of the panel, cut where it is too long.
Pressable {
    id: button

    implicitWidth: Math.ceil(implicitContentWidth) + leftPadding + rightPadding
    implicitHeight: 26
    horizontalPadding: 8

    contentItem: Label {
        text: button.text
        style: Label.Callout
        lines: 1
        color: button.hovered ? Theme.primaryText : Theme.secondaryText
        verticalAlignment: Text.AlignVCenter
        Accessible.ignored: true
    }
    background: Item {
        Highlight { control: button; radius: 7 }
        FocusRing { anchors.margins: 0; control: button; radius: 7 }
    }
}
