import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A few words that show when the pointer rests on a control.
T.ToolTip {
    id: help

    readonly property T.AbstractButton button: parent as T.AbstractButton

    visible: text && button.hovered && !button.down
    delay: 700
    x: Math.round((parent.width - width) / 2)
    y: parent.height + 6
    margins: 6
    leftPadding: 9
    rightPadding: 9
    topPadding: 5
    bottomPadding: 6
    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding

    contentItem: Label {
        text: help.text
        style: Label.Caption
        Accessible.ignored: true
    }
    background: Rectangle {
        radius: 7
        color: Theme.raisedFill
        border.color: Theme.outline
        Shadow { blur: 10; offset: 3 }
    }
    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 120 } }
    exit: Transition { NumberAnimation { property: "opacity"; to: 0; duration: 80 } }
}
