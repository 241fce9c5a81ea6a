import QtQuick
import TAVIUIKit

/// The identities of the account, and the ways to merge another account with it. The application brings the two screens
/// of the merge code.
GroupedForm {
    id: view

    property color linkedColor: Theme.positiveText
    property bool showsCodeUses: false
    property Component qrGeneratorView
    property Component qrScannerView
    readonly property bool onScreen: Motion.onScreen

    function closeScanner() { viewModel.showQRScanner = false }

    enabled: viewModel.isSignedIn
    onOnScreenChanged: if (onScreen) viewModel.appear()

    component IdentityRow: FormRow {
        id: identity
        required property linkRow link
        property bool linkable: true
        signal asked()

        visible: link.isShown && viewModel.hasProfile
        detail: link.detail
        detailColor: link.isLinked || link.isBusy ? Theme.secondaryText : Theme.warningAccent
        busy: link.isBusy
        mark: link.isLinked && !link.isBusy ? "checkmark.circle.fill" : ""
        markColor: view.linkedColor

        ActionButton {
            objectName: "link " + identity.text
            visible: identity.linkable && !identity.link.isLinked && !identity.link.isBusy
            text: localized("merge_link_button")
            Accessible.description: identity.text
            size: 28
            onClicked: identity.asked()
        }
    }

    AccountMergeModel { id: viewModel }

    FormSection {
        header: localized("merge_linked_accounts_header")
        footer: localized("merge_linked_accounts_footer")

        FormRow {
            visible: !viewModel.hasProfile
            text: !viewModel.isSignedIn ? localized("account_signed_out")
                : viewModel.isLoading ? localized("loading") : localized("unable_load_profile")
            busy: viewModel.isLoading

            ActionButton { visible: viewModel.isSignedIn && !viewModel.isLoading; text: localized("retry"); size: 28; onClicked: viewModel.appear() }
        }
        IdentityRow { text: localized("apple_id_type"); symbol: "apple.logo"; link: viewModel.apple; onAsked: viewModel.linkApple() }
        IdentityRow {
            text: "Google"
            symbol: "g.circle.fill"
            symbolColor: Theme.errorAccent
            link: viewModel.google
            onAsked: viewModel.linkGoogle()

            ActionButton { visible: viewModel.waitsForBrowser; text: localized("cancel"); size: 28; onClicked: viewModel.cancelBrowser() }
        }
        IdentityRow { text: "Telegram"; symbol: "paperplane.fill"; symbolColor: Theme.linkBlue; link: viewModel.telegram; linkable: false }
        IdentityRow {
            text: localized("merge_email_row_title")
            symbol: "envelope.fill"
            symbolColor: Theme.secondaryText
            link: viewModel.email
            onAsked: viewModel.openEmailSheet()
        }
    }
    FormSection {
        ActionRow {
            text: localized("merge_info_title")
            symbol: "info.circle"
            symbolColor: Theme.accentFill
            mark: viewModel.isInfoExpanded ? "chevron.up" : "chevron.down"
            onClicked: viewModel.isInfoExpanded = !viewModel.isInfoExpanded
        }
        MergeInformation { visible: viewModel.isInfoExpanded; width: parent.width; showsCodeUses: view.showsCodeUses }
    }
    FormSection {
        header: localized("merge_section_header")
        footer: localized("merge_section_footer")

        ActionRow {
            text: localized("merge_get_code")
            detail: localized("merge_get_code_subtitle")
            symbol: "qrcode"
            symbolColor: Theme.accentFill
            mark: "chevron.right"
            onClicked: viewModel.showQRGenerator = true
        }
        ActionRow {
            text: localized("merge_enter_code")
            detail: localized("merge_enter_code_subtitle")
            symbol: "keyboard"
            symbolColor: Theme.accentFill
            mark: "chevron.right"
            onClicked: viewModel.showQRScanner = true
        }
    }

    Item {
        parent: view
        Sheet {
            value: viewModel.showQRGenerator
            title: localized("merge_get_code")
            minimumWidth: 360
            minimumHeight: 520
            idealWidth: 400
            idealHeight: 540
            content: view.qrGeneratorView
            onDismissed: viewModel.showQRGenerator = false
        }
        Sheet {
            value: viewModel.showQRScanner
            title: localized("merge_enter_code")
            minimumWidth: 360
            minimumHeight: 480
            idealWidth: 400
            idealHeight: 520
            content: view.qrScannerView
            onDismissed: view.closeScanner()
        }
        AccountLinkLayers { links: viewModel }
    }
}
