import TAVIUIKit

/// A soft light around a point of its parent, given as parts of the width and height.
Symbol {
    property real centerX: 0.5
    property real centerY: 0.5
    property real radius: 200

    name: "glow"
    x: parent.width * centerX - radius
    y: parent.height * centerY - radius
    width: 2 * radius
    height: width
}
