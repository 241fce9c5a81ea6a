import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A quiet word at the foot of the panel, cut where it is too long.
T.Button {
    id: button

    implicitWidth: Math.ceil(implicitContentWidth) + leftPadding + rightPadding
    implicitHeight: 26
    horizontalPadding: 8
    focusPolicy: Qt.StrongFocus
    Keys.onReturnPressed: clicked()
    Keys.onEnterPressed: clicked()

    contentItem: Label {
        text: button.text
        style: Label.Callout
        lines: 1
        color: button.hovered ? Theme.primaryText : Theme.secondaryText
        verticalAlignment: Text.AlignVCenter
    }
    background: Item {
        Highlight { control: button; radius: 7 }
        FocusRing { anchors.margins: 0; control: button; radius: 7 }
    }
}
