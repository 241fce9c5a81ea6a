import QtQuick
import TAVIUIKit

/// Rays and a glow that shoot out of this point when it is fired.
Item {
    id: burst

    property real size
    /// Moves the colours along.
    property int seed
    property real progress: 0
    readonly property var colors: ["#ff3b3b", "#ffd23b", "#3bff6e", "#3be1ff", "#b23bff",
                                   "#ff3be1", "#ff8a3b", "#3b7bff", "#ffffff", "#39ffc2"]

    function fire() {
        flight.restart()
    }

    visible: flight.running
    opacity: 1 - progress

    NumberAnimation { id: flight; target: burst; property: "progress"; from: 0; to: 1; duration: 600; easing.type: Easing.OutQuad }
    Glow {
        radius: 0.3 * burst.size
        color: burst.colors[burst.seed % 10]
        scale: 0.2 + 1.5 * burst.progress
        opacity: 0.9
    }
    Repeater {
        model: 12
        Rectangle {
            id: ray

            required property int index
            readonly property color tint: burst.colors[(index + burst.seed) % 10]

            x: -width / 2
            y: -height
            width: 3
            height: 0.62 * 1.15 * burst.size * burst.progress
            radius: 1.5
            antialiasing: true
            transformOrigin: Item.Bottom
            rotation: index * 30
            gradient: Gradient {
                GradientStop { position: 0; color: Qt.alpha(ray.tint, 0) }
                GradientStop { position: 1; color: ray.tint }
            }
        }
    }
}
