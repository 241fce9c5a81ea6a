import QtQuick
import TAVIUIKit

/// Shows where the keyboard is: a line around a control, a little off its edge.
Rectangle {
    /// Anything with a `visualFocus`.
    required property var control

    anchors.fill: parent
    anchors.margins: -3
    radius: ((parent as Rectangle)?.radius ?? 6) + 3
    visible: control.visualFocus
    color: "transparent"
    border.width: 2
    border.color: Theme.accentFill
}
