import QtQuick
import TAVIUIKit

/// A light that sweeps along a thin bar while something is going on.
Rectangle {
    id: bar

    property color tint: Theme.accentFill

    implicitWidth: 200
    implicitHeight: 4
    radius: height / 2
    color: Theme.trackFill

    // Clipping is square: the light fades out before it meets the round ends.
    Item {
        anchors.fill: parent
        clip: true
        Rectangle {
            width: bar.width * 0.35
            height: parent.height
            radius: bar.radius
            gradient: Gradient {
                orientation: Gradient.Horizontal
                GradientStop { position: 0; color: "transparent" }
                GradientStop { position: 0.5; color: Qt.alpha(bar.tint, 0.85) }
                GradientStop { position: 1; color: "transparent" }
            }
            NumberAnimation on x {
                running: Motion.allowed
                from: -0.35 * bar.width
                to: bar.width
                duration: 1400
                loops: Animation.Infinite
            }
        }
    }
}
