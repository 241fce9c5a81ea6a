import QtQuick
import TAVIUIKit

/// A state as a colour. A ring around it says a second thing.
Rectangle {
    id: dot

    property color tint: Theme.positiveText
    property var ring
    property real size: 8

    implicitWidth: size
    implicitHeight: size
    radius: size / 2
    color: tint

    Rectangle {
        anchors.fill: parent
        anchors.margins: -3
        visible: dot.ring !== undefined
        radius: width / 2
        color: "transparent"
        border.width: 1.5
        border.color: dot.ring ?? "transparent"
    }
}
