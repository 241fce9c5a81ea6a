import QtQuick
import TAVIUIKit

/// Shows where the keyboard is: a line around a control, a little off its edge.
Rectangle {
    required property Item control

    anchors.fill: parent
    anchors.margins: -3
    radius: (parent.radius ?? 6) + 3
    visible: control.visualFocus
    color: "transparent"
    border.width: 2
    border.color: Qt.alpha(Theme.accentFill, 0.75)
}
