import QtQuick

/// The shadow of the rounded rectangle that it stands in.
BorderImage {
    property real radius: parent.radius ?? 0
    property real blur: 24
    /// How far below the rectangle the light throws it.
    property real drop: 8
    readonly property int edge: radius + 2 * blur

    anchors {
        fill: parent
        margins: -blur
        topMargin: drop - blur
        bottomMargin: -drop - blur
    }
    z: -1
    opacity: 0.45
    source: `image://shadow/${Math.round(radius)},${Math.round(blur)}`
    border { left: edge; top: edge; right: edge; bottom: edge }
}
