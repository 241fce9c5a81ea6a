import QtQuick
import TAVIUIKit

/// Two texts in one place that take turns. It is as high as the taller one.
Item {
    id: flip

    property string text1
    property string text2
    property color color1: Theme.primaryText
    property color color2: Theme.primaryText
    property alias font: first.font
    /// Text.AlignLeft, AlignHCenter or AlignRight.
    property int align: Text.AlignHCenter
    property int intervalMs: 3000

    property bool showSecond: false

    implicitWidth: Math.max(first.implicitWidth, second.implicitWidth)
    implicitHeight: Math.max(first.contentHeight, second.contentHeight)

    Timer {
        running: Motion.onScreen
        repeat: true
        interval: Math.min(Math.max(flip.intervalMs, 800), 10000)
        onTriggered: flip.showSecond = !flip.showSecond
    }
    component Side: Label {
        width: flip.width
        anchors.verticalCenter: parent.verticalCenter
        horizontalAlignment: flip.align
        shrinksTo: 0.75
        Behavior on opacity { enabled: Motion.allowed; NumberAnimation { duration: 500; easing.type: Easing.InOutQuad } }
    }
    Side {
        id: first
        text: flip.text1
        color: flip.color1
        opacity: flip.showSecond ? 0 : 1
    }
    Side {
        id: second
        text: flip.text2
        color: flip.color2
        font.pixelSize: first.font.pixelSize
        font.weight: first.font.weight
        opacity: flip.showSecond ? 1 : 0
    }
}
