import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// Asks whether the account behind an address and the one on this computer shall become one.
ScrollArea {
    id: view

    required property TaviEmailCodeModel viewModel
    property color tint

    component Count: RowLayout {
        id: row
        property string text
        property string valueText
        width: parent.width
        Label { Layout.fillWidth: true; text: row.text; color: Theme.secondaryText }
        Label { text: row.valueText || "—"; font.weight: Font.DemiBold; color: row.valueText ? Theme.primaryText : Theme.secondaryText }
    }

    padding: 24
    spacing: 14

    Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "arrow.triangle.merge"; size: 36; color: view.tint }
    Label {
        width: parent.width
        text: localized("merge_confirm_title")
        style: Label.Title2
        font.weight: Font.DemiBold
        horizontalAlignment: Text.AlignHCenter
        Accessible.role: Accessible.Heading
    }
    Label {
        width: parent.width
        text: localized("merge_confirm_body", view.viewModel.sentTo)
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    Count { text: localized("merge_confirm_subscriptions"); valueText: view.viewModel.subscriptionsToMove }
    Count { text: localized("merge_confirm_devices"); valueText: view.viewModel.devicesToMove }
    ActionButton {
        width: parent.width
        kind: ActionButton.Prominent
        tint: view.tint
        size: 44
        text: localized("merge_confirm_action")
        onClicked: view.viewModel.joinAccounts()
    }
    ActionButton { width: parent.width; size: 40; text: localized("cancel"); onClicked: view.viewModel.declineMerge() }
}
