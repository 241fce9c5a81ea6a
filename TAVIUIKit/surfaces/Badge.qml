import QtQuick
import TAVIUIKit

/// A word or number in a small capsule beside what it says something about.
Rectangle {
    id: badge

    property alias text: label.text
    property string symbol
    property color tint: Theme.accentFill
    readonly property color ink: Theme.readable(tint, Qt.tint(Theme.ground, color))

    implicitWidth: row.implicitWidth + 14
    implicitHeight: 20
    radius: height / 2
    color: Qt.alpha(tint, 0.16)

    Row {
        id: row
        anchors.centerIn: parent
        spacing: 4
        Symbol {
            anchors.verticalCenter: parent.verticalCenter
            visible: name
            name: badge.symbol
            size: 9
            color: badge.ink
        }
        Label {
            id: label
            anchors.verticalCenter: parent.verticalCenter
            style: Label.Caption
            font.weight: Font.DemiBold
            color: badge.ink
        }
    }
}
