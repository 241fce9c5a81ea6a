import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The tab of the chat with the assistant.
Item {
    id: view

    readonly property bool onScreen: Motion.onScreen
    readonly property bool isLoading: viewModel.isLoading

    onOnScreenChanged: if (onScreen) {
        viewModel.appear()
        toNewest.restart()
    }
    onIsLoadingChanged: {
        toNewest.restart()
        if (onScreen)
            field.forceActiveFocus()
        if (!isLoading)
            announcement.say(viewModel.newestText)
    }

    MacSupportChatModel { id: viewModel }
    Announcement { id: announcement }
    Timer { id: toNewest; interval: 120; onTriggered: list.scrollByKey(Qt.Key_End) }
    // Arrow keys that turn the tabs shall go on doing so.
    Timer { interval: 450; running: view.onScreen; onTriggered: if (!view.Window.activeFocusItem?.visualFocus) field.forceActiveFocus() }

    LazyList {
        id: list
        objectName: "messages"
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: bar.top }
        padding: 16
        maximumWidth: 760
        spacing: 12
        model: viewModel.messages
        onCountChanged: toNewest.restart()
        delegate: ChatBubble {
            required property chatRow modelData
            width: list.rowWidth
            own: modelData.isUser
            title: own ? localized("ai_chat_you") : localized("ai_chat_assistant")
            pieces: modelData.pieces
        }
        footer: Item {
            width: list.rowWidth
            height: view.isLoading ? typing.height + list.spacing : 0
            MacChatTypingBubble {
                id: typing
                anchors { left: parent.left; bottom: parent.bottom }
                visible: view.isLoading
            }
        }
    }
    Rectangle {
        id: bar
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: input.height + 24
        color: Theme.dark ? "#59000000" : Theme.cardBackground

        Hairline {}
        RowLayout {
            id: input
            anchors.centerIn: parent
            width: list.rowWidth
            spacing: 12

            GrowingField {
                id: field
                objectName: "message"
                Layout.fillWidth: true
                title: localized("ask_anything")
                value: viewModel.inputText
                onEdited: value => viewModel.inputText = value
                onAccepted: viewModel.send()
            }
            IconButton {
                Layout.alignment: Qt.AlignBottom
                implicitWidth: 36
                enabled: viewModel.canSend
                text: localized("a11y_send")
                symbol: "paperplane.fill"
                color: "white"
                fill: enabled ? Theme.accentFill : Theme.tertiaryText
                onClicked: viewModel.send()
            }
        }
    }
}
