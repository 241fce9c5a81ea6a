import QtQuick
import TAVIUIKit

/// A symbol on a quiet tile of its own colour, or on a disc when `round`.
Rectangle {
    id: tile

    property string symbol
    property color tint: Theme.accentFill
    property real size: 40
    property real symbolSize: size * 0.45
    property bool round: false

    implicitWidth: size
    implicitHeight: size
    radius: round ? size / 2 : size * 0.28
    color: Qt.alpha(tint, 0.14)

    Symbol {
        anchors.centerIn: parent
        name: tile.symbol
        size: tile.symbolSize
        color: tile.tint
    }
}
