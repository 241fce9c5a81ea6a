import QtQuick
import TAVIUIKit

/// A message of a conversation, as wide as the list: the person's own at the end of the line, the others at its
/// beginning. Its text can be marked and copied.
Item {
    id: message

    property bool own: false
    /// Who speaks.
    property string title
    property string text
    /// In place of `text` where it has links: records of a `text` and a `url`.
    property var pieces: [{ text: text }]
    readonly property bool atRight: own !== LayoutMirroring.enabled

    width: parent?.width ?? 0
    implicitHeight: bubble.y + bubble.height

    Label {
        id: speaker
        x: message.atRight ? message.width - width : 0
        text: message.title
        style: Label.Caption
        color: Theme.secondaryText
    }
    Rectangle {
        id: bubble
        x: message.atRight ? message.width - width : 0
        y: message.title ? speaker.height + 4 : 0
        width: words.width + 28
        height: words.height + 20
        radius: 16
        color: message.own ? Theme.readable(Theme.accentFill, "white") : Theme.bubbleFill

        LinkText {
            id: words
            x: 14
            y: 10
            width: Math.min(Math.ceil(implicitWidth), message.width - 80 - 28)
            pieces: message.pieces
            selectByMouse: true
            color: message.own ? "white" : Theme.primaryText
            linkColor: Theme.readable(Theme.linkBlue, bubble.color)
            selectionColor: message.own ? "white" : Theme.accentFill
            selectedTextColor: message.own ? bubble.color : "white"
        }
    }
}
