import QtQuick
import TAVIUIKit

/// A bar of a chart, rounder at its top than at its foot.
Item {
    id: bar

    property color color: Theme.accentFill
    /// The radius at the top; that at the foot is half of it.
    property real rounding: 3
    readonly property real crown: Math.min(rounding, width / 2, height / 2)
    readonly property real foot: Math.min(rounding / 2, width / 2, height / 2)

    // Two halves that don't overlap, so that the bar can be translucent.
    component Half: Item {
        property alias radius: shape.radius
        property alias shift: shape.y
        width: bar.width
        clip: true
        Rectangle {
            id: shape
            width: bar.width
            height: bar.height
            color: bar.color
        }
    }
    Half { id: upper; height: Math.round(bar.height / 2); radius: bar.crown }
    Half { y: upper.height; height: bar.height - y; radius: bar.foot; shift: -y }
}
