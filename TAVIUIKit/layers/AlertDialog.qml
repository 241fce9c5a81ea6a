import QtQuick
import TAVIUIKit

/// Asks or tells something before anything else can go on. Each way out first dismisses, then the chosen action
/// is triggered, which may show the next dialog.
///
///     AlertDialog {
///         value: viewModel.confirmsClearing
///         title: "Clear the list?"
///         onDismissed: viewModel.confirmsClearing = false
///         actions: [
///             AlertAction { text: "Cancel"; cancels: true },
///             AlertAction { text: "Clear"; destructive: true; onTriggered: viewModel.clear() }
///         ]
///     }
ModalLayer {
    id: alert

    property string title
    property string text
    property list<AlertAction> actions

    function choose(action) {
        dismiss()
        action.triggered()
    }

    Item {
        MessageCard {
            id: card

            readonly property int proposed: alert.actions.length === 1 ? 0
                : Array.prototype.findIndex.call(alert.actions, action => !action.cancels && !action.destructive)

            anchors.centerIn: parent
            width: Math.min(300, parent.width - 32)
            scale: 0.94 + 0.06 * alert.presence
            title: alert.title
            text: alert.text
            onAccepted: if (proposed >= 0) alert.choose(alert.actions[proposed])

            Item { width: 1; height: 18 }
            Grid {
                id: buttons
                readonly property real half: (width - spacing) / 2
                readonly property bool together: children.length === 3 && children[0].implicitWidth <= half && children[1].implicitWidth <= half

                width: parent.width
                columns: together ? 2 : 1
                spacing: 8
                Repeater {
                    model: alert.actions
                    ActionButton {
                        required property int index
                        required property AlertAction modelData
                        width: buttons.together ? buttons.half : buttons.width
                        size: 40
                        text: modelData.text
                        kind: index === card.proposed ? ActionButton.Prominent
                            : destructive ? ActionButton.Tinted : ActionButton.Bordered
                        destructive: modelData.destructive
                        onClicked: alert.choose(modelData)
                    }
                }
            }
        }
    }
}
