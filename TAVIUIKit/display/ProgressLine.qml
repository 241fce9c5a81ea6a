import QtQuick
import TAVIUIKit

/// How far something is, from 0 to 1.
Rectangle {
    id: line

    property real value
    property color tint: Theme.accentFill

    implicitWidth: 200
    implicitHeight: 6
    radius: height / 2
    color: Theme.trackFill
    Accessible.role: Accessible.ProgressBar
    Accessible.name: localized("a11y_percent", Math.round(value * 100))

    Rectangle {
        anchors.left: parent.left
        width: Math.min(Math.max(line.value, 0), 1) * line.width
        height: line.height
        radius: line.radius
        visible: width >= height
        color: line.tint
        Behavior on width {
            enabled: Motion.allowed
            // Keeps up with a value that changes with each frame.
            SmoothedAnimation { velocity: -1; duration: 250 }
        }
    }
}
