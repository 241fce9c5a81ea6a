import QtQuick
import TAVIONE
import TAVIUIKit

/// Asks to allow notifications. Desktops have no common page for that which a button could open, so it says where.
ScrollArea {
    implicitWidth: 420
    padding: 32
    maximumWidth: 480
    spacing: 20

    PushReminderModel { id: viewModel }

    Symbol {
        anchors.horizontalCenter: parent.horizontalCenter
        name: "bell.badge.fill"
        size: 64
        color: Theme.accentFill
    }
    Label {
        width: parent.width
        text: localized("push_reminder.title")
        style: Label.Title2
        font.weight: Font.Bold
        horizontalAlignment: Text.AlignHCenter
    }
    Label {
        width: parent.width
        text: viewModel.bodyText
        horizontalAlignment: Text.AlignHCenter
    }
    Label {
        width: parent.width
        text: localized("push_reminder.where")
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    ActionButton {
        width: parent.width
        size: 44
        text: localized("push_reminder.remind_later")
        onClicked: viewModel.remindLater()
    }
}
