import QtQuick
import TAVIUIKit

/// The night sky behind signing in, the same in both looks.
GradientBackground {
    stops: [
        GradientStop { position: 0; color: Qt.rgba(0.02, 0.04, 0.10, 1) },
        GradientStop { position: 1 / 3; color: Qt.rgba(0.01, 0.03, 0.08, 1) },
        GradientStop { position: 2 / 3; color: Qt.rgba(0.03, 0.05, 0.14, 1) },
        GradientStop { position: 1; color: Qt.rgba(0.01, 0.02, 0.06, 1) }
    ]
    Glow { centerX: 0.25; centerY: 0.15; radius: 260; color: Qt.rgba(0.20, 0.50, 0.98, 0.25) }
    Glow { centerX: 0.75; centerY: 0.45; radius: 220; color: Qt.rgba(0.10, 0.60, 0.90, 0.18) }
    Glow { centerX: 0.35; centerY: 0.80; radius: 200; color: Qt.rgba(0.55, 0.36, 0.97, 0.15) }
}
