import QtQuick
import TAVIUIKit

/// A subtitle that may hold two halves, "one ⇄ the other": then they take turns.
Item {
    id: flip

    property string raw
    property color color: Theme.secondaryText
    property alias font: upper.font
    property int align: Text.AlignHCenter

    readonly property var pieces: raw.split(" ⇄ ").map(piece => piece.trim()).filter(piece => piece)
    readonly property string shown: pieces[0] ?? raw
    property bool showingSecond: false

    implicitWidth: upper.implicitWidth
    implicitHeight: (showingSecond ? lower : upper).implicitHeight

    Timer {
        running: Motion.onScreen && flip.pieces.length > 1
        repeat: true
        interval: 3500
        onTriggered: flip.showingSecond = !flip.showingSecond
    }
    component Half: Label {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(implicitWidth, flip.width)
        color: flip.color
        horizontalAlignment: flip.align
        Behavior on opacity { enabled: Motion.allowed; NumberAnimation { duration: 600; easing.type: Easing.InOutQuad } }
    }
    Half {
        id: upper
        text: flip.shown
        opacity: flip.showingSecond ? 0 : 1
    }
    Half {
        id: lower
        text: flip.pieces[1] ?? ""
        font.pixelSize: upper.font.pixelSize
        font.weight: upper.font.weight
        opacity: 1 - upper.opacity
    }
}
