import QtQuick

/// Tells a screen reader its `words` when they change or appear, or others by `say()`, without the keyboard moving there.
/// Only what is shown in the active window speaks.
///
///     Announcement { words: viewModel.status }
Item {
    id: speaker

    property string words

    function say(text) {
        if (visible && Window.active && text.trim())
            notice.createObject(Window.contentItem, { text }).destroy(10000)
    }

    onWordsChanged: change.restart()
    onVisibleChanged: change.restart()

    // Once, when all that belongs to a change has followed it.
    Timer {
        id: change
        interval: 0
        onTriggered: speaker.say(speaker.words)
    }

    // A reader speaks what appears with this role. It asks for the name a moment later, when more may have been said, and
    // in a dialog would read all of that again. So the notice is then ignored: of one that is hidden, it may not speak.
    Component {
        id: notice
        Item {
            required property string text
            visible: false
            Accessible.role: Accessible.Notification
            Accessible.name: text
            Component.onCompleted: {
                visible = true
                Accessible.ignored = true
            }
        }
    }
}
