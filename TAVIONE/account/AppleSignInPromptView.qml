import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Asks a guest to link an identity, so that the account isn't lost with this computer: an Apple ID where there is such
/// a provider, else Google or an e-mail address. It closes nothing itself.
Rectangle {
    id: view

    enum Mode { LinkPrompt, NewUserGate }
    property int mode: AppleSignInPromptView.LinkPrompt
    property bool hasOtherOptions: false
    readonly property bool isGate: mode === AppleSignInPromptView.NewUserGate

    signal linked()
    signal skipped()
    signal otherOptionsAsked()

    Theme.dark: true
    color: "black"

    component Door: ActionButton {
        Layout.fillWidth: true
        kind: ActionButton.Prominent
        tint: "white"
        size: 46
    }

    AppleSignInPromptModel { id: viewModel; onLinked: view.linked() }
    AccountMergeModel { id: links }

    ColumnLayout {
        anchors { fill: parent; margins: 32 }
        spacing: 12

        Item { Layout.fillHeight: true }
        Symbol { Layout.alignment: Qt.AlignHCenter; name: viewModel.hasApple ? "applelogo" : "link.circle.fill"; size: 64 }
        Label {
            Layout.fillWidth: true
            Layout.topMargin: 12
            text: view.isGate ? localized("apple_gate_title") : localized("apple_link_prompt_title")
            style: Label.Title2
            font.weight: Font.Bold
            horizontalAlignment: Text.AlignHCenter
        }
        Label {
            Layout.fillWidth: true
            text: view.isGate ? localized("apple_gate_body") : localized("apple_link_prompt_body")
            color: Theme.secondaryText
            horizontalAlignment: Text.AlignHCenter
            lineHeight: 1.15
        }
        Item { Layout.fillHeight: true }
        Door { visible: viewModel.hasApple; text: localized("link_with_apple"); symbol: "apple.logo"; busy: viewModel.isWorking; onClicked: viewModel.link() }
        Door {
            visible: !viewModel.hasApple && links.google.isShown
            text: localized("link_with_google")
            symbol: "g.circle.fill"
            busy: links.google.isBusy
            onClicked: links.linkGoogle()
        }
        RowLayout {
            visible: links.waitsForBrowser
            Layout.alignment: Qt.AlignHCenter
            Label { text: links.google.detail; color: Theme.secondaryText }
            ActionButton { text: localized("cancel"); kind: ActionButton.Link; onClicked: links.cancelBrowser() }
        }
        LabelledDivider { Layout.topMargin: 6; visible: email.visible; text: localized("link_with_email") }
        TaviEmailCodeSection { id: email; visible: !viewModel.hasApple; onSucceeded: viewModel.finish() }
        ActionButton {
            Layout.alignment: Qt.AlignHCenter
            visible: !view.isGate || view.hasOtherOptions
            text: view.isGate ? localized("auth_other_options") : localized("apple_link_prompt_skip")
            kind: ActionButton.Link
            tint: Theme.secondaryText
            onClicked: view.isGate ? view.otherOptionsAsked() : view.skipped()
        }
        Label {
            Layout.fillWidth: true
            visible: text
            text: viewModel.errorMessage
            style: Label.Footnote
            color: Theme.errorText
            Accessible.role: Accessible.Notification
            horizontalAlignment: Text.AlignHCenter
        }
    }
    AccountLinkLayers { links: links; onLinked: view.linked() }
}
