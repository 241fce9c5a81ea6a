import QtQuick

/// Tells a screen reader what has changed without the keyboard moving there. Only what is shown in the active
/// window speaks.
///
///     Announcement { readonly property string status: viewModel.status; onStatusChanged: say(status) }
Item {
    function say(text) {
        if (visible && Window.active && text !== "")
            words.createObject(Window.contentItem, { text }).destroy(10000)
    }

    // A reader speaks what appears with this role. It asks for the name a moment later, when more may have been said, and
    // in a dialog would read all of that again.
    Component {
        id: words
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
