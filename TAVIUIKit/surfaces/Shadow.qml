import QtQuick
import TAVIUIKit

/// The soft shadow of the rounded rectangle that it stands in. It is a picture: blurring needs a graphics card.
BorderImage {
    property real radius: (parent as Rectangle)?.radius ?? 0
    property real blur: 16
    property real offset: 4
    property real strength: Theme.dark ? 0.35 : 0.16
    readonly property int edge: radius + 2 * blur

    anchors.fill: parent
    anchors.margins: -blur
    anchors.topMargin: offset - blur
    anchors.bottomMargin: -offset - blur
    z: -1
    opacity: strength
    source: `image://shadow/${Math.round(radius)},${Math.round(blur)}`
    border { left: edge; top: edge; right: edge; bottom: edge }
}
