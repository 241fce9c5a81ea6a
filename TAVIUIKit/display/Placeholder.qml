import QtQuick
import TAVIUIKit

/// Stands where a text or picture is about to be, and breathes until then.
Rectangle {
    implicitWidth: 120
    implicitHeight: 14
    radius: Math.min(height / 2, 8)
    color: Theme.trackFill

    SequentialAnimation on opacity {
        running: Motion.allowed
        loops: Animation.Infinite
        NumberAnimation { to: 0.45; duration: 800; easing.type: Easing.InOutQuad }
        NumberAnimation { to: 1; duration: 800; easing.type: Easing.InOutQuad }
    }
}
