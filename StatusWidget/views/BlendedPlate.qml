import QtQuick

/// A rounded surface that blends from one colour at its top to another at its foot.
Rectangle {
    id: plate

    required property var blend

    // Drawn without a graphics card a blend has rough edges: the plain colour below smooths them.
    color: blend[1]

    Rectangle {
        anchors { fill: parent; margins: 1 }
        radius: plate.radius - 1
        gradient: Gradient {
            GradientStop { position: 0; color: plate.blend[0] }
            GradientStop { position: 1; color: plate.blend[1] }
        }
    }
}
