import QtQuick
import TAVIUIKit

/// The dark ground of the consent and the tour, with three lights that drift.
GradientBackground {
    id: ground

    property real angle: 0

    component Light: Glow {
        id: light
        /// Its height, as a part of the ground's.
        property real tall
        transform: Scale { origin.y: light.radius; yScale: light.tall * light.parent.height / Math.max(light.radius, 1) }
    }

    diagonal: true
    stops: [
        GradientStop { position: 0; color: Qt.rgba(0.03, 0.08, 0.05, 1) },
        GradientStop { position: 1 / 3; color: Qt.rgba(0.02, 0.05, 0.08, 1) },
        GradientStop { position: 2 / 3; color: Qt.rgba(0.04, 0.03, 0.10, 1) },
        GradientStop { position: 1; color: "black" }
    ]

    // Each step draws the whole window, and a light moves by a few points only: no need for sixty a second.
    Timer {
        running: ground.Motion.allowed
        interval: 100
        repeat: true
        onTriggered: ground.angle += 2 * Math.PI * interval / 6000
    }
    Light {
        centerX: 0.55 + 0.08 * Math.sin(ground.angle); centerY: 0.07
        radius: 0.4 * ground.width; tall: 0.3
        color: Qt.alpha(Theme.successAccent, 0.18)
    }
    Light {
        centerX: 0.6 + 0.06 * Math.cos(ground.angle); centerY: 0.325
        radius: 0.35 * ground.width; tall: 0.25
        color: Qt.alpha(Theme.accentCyan, 0.10)
    }
    Light {
        centerX: 0.45 + 0.05 * Math.sin(ground.angle + 1.5); centerY: 0.55
        radius: 0.3 * ground.width; tall: 0.2
        color: Qt.rgba(0.75, 0.35, 0.95, 0.08)
    }
}
