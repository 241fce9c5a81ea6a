import QtQuick
import TAVIONE
import TAVIUIKit

/// Asks to allow notifications. Where no button can open the desktop's page for that, it says where to look.
ScrollArea {
    id: view

    /// Lies behind the whole page.
    property Component backgroundDecor
    /// Stands above the bell, which is smaller then.
    property Component heroDecor

    implicitWidth: 420
    padding: 32
    maximumWidth: 480
    spacing: 20

    PushReminderModel { id: viewModel }

    Loader {
        parent: view
        anchors.fill: parent
        z: -1
        sourceComponent: view.backgroundDecor
    }
    Loader {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: view.heroDecor !== null
        sourceComponent: view.heroDecor
    }
    Symbol {
        anchors.horizontalCenter: parent.horizontalCenter
        name: "bell.badge.fill"
        size: view.heroDecor ? 44 : 64
        color: Theme.accentFill
    }
    Label {
        width: parent.width
        text: localized("push_reminder.title")
        style: Label.Title2
        font.weight: Font.Bold
        horizontalAlignment: Text.AlignHCenter
        Accessible.role: Accessible.Heading
    }
    Label {
        width: parent.width
        text: viewModel.bodyText
        horizontalAlignment: Text.AlignHCenter
    }
    Label {
        width: parent.width
        visible: !viewModel.canOpenSettings
        text: localized("push_reminder.where")
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    Column {
        width: parent.width
        spacing: 12

        ActionButton {
            width: parent.width
            visible: viewModel.canOpenSettings
            size: 44
            kind: ActionButton.Prominent
            text: localized("push_reminder.open_settings")
            onClicked: viewModel.openSettings()
        }
        ActionButton {
            width: parent.width
            size: 44
            text: localized("push_reminder.remind_later")
            onClicked: viewModel.remindLater()
        }
    }
}
