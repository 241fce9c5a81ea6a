import QtQuick
import TAVIONE
import TAVIUIKit

/// The notifications that have come, to be read again. The sheet that shows it brings the title.
FocusScope {
    id: view

    readonly property bool isOnScreen: Motion.onScreen

    implicitWidth: 460
    implicitHeight: 420
    onIsOnScreenChanged: viewModel.setOnScreen(isOnScreen)
    Component.onCompleted: viewModel.setOnScreen(isOnScreen)

    NotificationHistoryModel { id: viewModel }

    EmptyState {
        anchors.centerIn: parent
        width: parent.width - 40
        visible: viewModel.isEmpty
        symbol: "bell.slash"
        title: localized("no_notifications")
        text: localized("notifications_empty_description")
    }
    LazyList {
        anchors.fill: parent
        focus: true
        model: viewModel.rows
        Accessible.role: Accessible.List
        Accessible.name: localized("notifications_title")

        delegate: LazyRow {
            id: row
            required property notificationHistoryRow modelData

            Item {
                width: parent.width
                height: words.height + 24

                Rectangle {
                    id: mark
                    anchors { left: parent.left; leftMargin: 14; top: words.top; bottom: words.bottom }
                    width: 4
                    radius: 2
                    color: row.modelData.isRead ? Theme.fieldOutline : Theme.accentFill
                }
                Column {
                    id: words
                    anchors { left: mark.right; leftMargin: 12; right: parent.right; rightMargin: 14 }
                    y: 12
                    spacing: 4
                    Label {
                        width: parent.width
                        text: row.modelData.title
                        lines: 2
                        font.weight: row.modelData.isRead ? Font.Normal : Font.DemiBold
                    }
                    Label {
                        width: parent.width
                        visible: text
                        text: row.modelData.body
                        style: Label.Caption
                        lines: 2
                        color: Theme.secondaryText
                    }
                    Label {
                        width: parent.width
                        topPadding: 2
                        text: row.modelData.time
                        style: Label.Caption2
                        color: Theme.secondaryText
                    }
                }
            }
        }
    }
}
