import QtQuick
import QtQuick.Shapes

/// A ground that blends through its `stops`, from top to bottom or from corner to corner. Lights on it
/// are `Glow`.
Shape {
    id: ground

    property list<GradientStop> stops
    property bool diagonal: false

    clip: true

    ShapePath {
        strokeWidth: -1
        fillGradient: LinearGradient {
            x2: ground.diagonal ? ground.width : 0
            y2: ground.height
            stops: ground.stops // qmllint disable type
        }
        PathLine { x: ground.width; y: 0 }
        PathLine { x: ground.width; y: ground.height }
        PathLine { x: 0; y: ground.height }
        PathLine { x: 0; y: 0 }
    }
}
