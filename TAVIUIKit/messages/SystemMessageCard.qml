import QtQuick
import TAVIUIKit

/// The card of a SystemMessage. Each of its buttons closes it; `finished` says which message that was, as a button's
/// action may have brought up the next one.
MessageCard {
    id: card

    property systemMessage message
    readonly property var look: [
        { symbol: "exclamationmark.triangle.fill", color: Theme.errorAccent, plain: true },
        { symbol: "checkmark.circle.fill", color: Theme.successAccent },
        { symbol: "exclamationmark.shield.fill", color: Theme.warningAccent },
        { symbol: "arrow.down.app.fill", color: Theme.accentFill }
    ][message.kind]

    signal finished(var id)

    function finish(action) {
        const id = message.id // qmllint disable type
        action?.()
        finished(id)
    }

    symbol: look.symbol
    symbolColor: look.color
    title: message.title
    text: message.message
    closable: message.showsClose
    onClosed: finish()
    onAccepted: if (message.keyboardShortcuts) finish(() => message.runPrimary())
    Keys.onEscapePressed: {
        if (message.keyboardShortcuts && message.secondaryLabel)
            finish(() => message.runSecondary())
        else if (message.keyboardShortcuts && message.showsClose)
            finish()
    }

    Column {
        width: parent.width
        topPadding: 14
        spacing: 14
        visible: card.message.communityLine
        Hairline {}
        LinkText {
            width: parent.width
            source: card.message.communityLine
            horizontalAlignment: Text.AlignHCenter
        }
    }
    Item { width: 1; height: 18 }
    ActionButton {
        width: parent.width
        size: 48
        font.pixelSize: 16
        text: card.message.primaryLabel
        kind: card.look.plain ? ActionButton.Bordered : ActionButton.Prominent
        tint: card.look.color
        onClicked: card.finish(() => card.message.runPrimary())
    }
    ActionButton {
        width: parent.width
        height: 44
        visible: text
        text: card.message.secondaryLabel
        kind: ActionButton.Link
        tint: Theme.secondaryText
        font.pixelSize: 14
        font.weight: Font.DemiBold
        onClicked: card.finish(() => card.message.runSecondary())
    }
}
