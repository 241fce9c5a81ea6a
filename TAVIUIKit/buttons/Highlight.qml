import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// How a button answers to the pointer, resting and pressing. It fills the button's background.
Rectangle {
    required property T.AbstractButton control

    anchors.fill: parent
    visible: control.enabled && (control.hovered || control.down)
    color: control.down ? Theme.pressedFill : Theme.hoverFill
}
