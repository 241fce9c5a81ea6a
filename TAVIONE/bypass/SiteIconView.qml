import QtQuick
import TAVIONE
import TAVIUIKit

/// A site's icon as a rounded square: the real one, a spinner, a tile with its initial, or a globe for no site.
Rectangle {
    id: tile

    property alias source: icon.source
    property real size: 30
    readonly property bool onScreen: Motion.onScreen
    readonly property color glyphColor: Theme.dark ? "#5cebebf5" : "#94282c38"

    implicitWidth: size
    implicitHeight: size
    radius: size * 8 / 30
    color: icon.look === SiteIcon.Globe ? "transparent" : icon.look === SiteIcon.Initial ? icon.tint
        : Theme.dark ? "#2c2c2e" : "#f2f2f6"
    Accessible.ignored: true
    onOnScreenChanged: if (onScreen) icon.request()

    SiteIcon {
        id: icon
        anchors.fill: parent
        radius: tile.radius
    }
    Rectangle {
        anchors.fill: parent
        visible: icon.look === SiteIcon.Globe || icon.look === SiteIcon.Picture
        radius: tile.radius
        color: "transparent"
        border.width: icon.look === SiteIcon.Globe ? 1.2 : 0.5
        border.color: Theme.dark ? "#17ffffff" : "#38282e3c"
    }
    Symbol {
        anchors.centerIn: parent
        name: icon.look === SiteIcon.Globe ? "globe" : ""
        size: tile.size * 0.5
        color: tile.glyphColor
    }
    Spinner {
        anchors.centerIn: parent
        running: icon.look === SiteIcon.Loading
        size: 12
        color: tile.glyphColor
        Accessible.ignored: true
    }
    Label {
        anchors.centerIn: parent
        visible: icon.look === SiteIcon.Initial
        text: icon.initial
        color: "white"
        font.pixelSize: tile.size * 0.5
        font.weight: Font.Bold
        Accessible.ignored: true
    }
}
