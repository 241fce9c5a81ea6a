import QtQuick
import TAVIUIKit

/// Turns while something is going on whose end nobody knows.
Symbol {
    property bool running: true

    name: "spinner"
    size: 14
    color: Theme.secondaryText
    visible: running
    Accessible.ignored: false
    Accessible.role: Accessible.Animation

    RotationAnimation on rotation {
        running: Motion.onScreen
        from: 0
        to: 360
        duration: 900
        loops: Animation.Infinite
    }
}
