import QtQuick
import TAVIUIKit

/// A bar of a chart, rounder at its top than at its foot.
Item {
    id: bar

    property color color: Theme.accentFill
    readonly property real crown: Math.min(3, width / 2, height / 2)
    readonly property real foot: Math.min(1.5, width / 2, height / 2)

    // Two halves that don't overlap, so that the bar can be translucent.
    component Half: Item {
        property alias radius: shape.radius
        property alias shift: shape.y
        width: bar.width
        height: bar.height / 2
        clip: true
        Rectangle {
            id: shape
            width: bar.width
            height: bar.height
            color: bar.color
        }
    }
    Half { radius: bar.crown }
    Half { y: height; radius: bar.foot; shift: -height }
}
