import QtQuick

/// Tells a screen reader its `words` when they change or appear, or others by `say()`, without the keyboard moving there.
/// Only what is shown in the active window speaks.
///
///     Announcement { words: viewModel.status }
Item {
    property string words

    function say(text) {
        if (visible && Window.active && text.trim())
            notice.createObject(Window.contentItem, { text }).destroy(10000)
    }

    function sayWords() {
        say(words)
    }

    // Once, when all that belongs to a change has followed it.
    onWordsChanged: Qt.callLater(sayWords) // qmllint disable type
    onVisibleChanged: Qt.callLater(sayWords) // qmllint disable type

    // A reader speaks what appears with this role. It asks for the name a moment later, when more may have been said, and
    // in a dialog would read all of that again.
    Component {
        id: notice
        Item {
            required property string text
            visible: false
            Accessible.role: Accessible.Notification
            Accessible.name: text
            Component.onCompleted: {
                visible = true
                visible = false
            }
        }
    }
}
