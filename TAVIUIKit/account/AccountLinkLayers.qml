import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// What linking an identity asks and tells: the sheet for an e-mail account, the question before a merge, the outcome.
Item {
    id: layers

    required property AccountMergeModel links
    /// The person has read that it worked.
    signal linked()

    Sheet {
        value: layers.links.showEmailMergeSheet
        title: localized("merge_email_row_title")
        minimumWidth: 360
        idealWidth: 380
        onDismissed: layers.links.closeEmailSheet()

        ScrollArea {
            // Return does nothing in the fields: two accounts may become one.
            ColumnLayout {
                width: parent.width
                spacing: 12

                InputField {
                    Layout.fillWidth: true
                    focus: true
                    kind: InputField.Address
                    title: localized("email_field")
                    value: layers.links.emailMergeInput
                    onEdited: value => layers.links.emailMergeInput = value
                }
                InputField {
                    Layout.fillWidth: true
                    kind: InputField.Password
                    title: localized("password_field")
                    value: layers.links.passwordMergeInput
                    onEdited: value => layers.links.passwordMergeInput = value
                }
                Label {
                    Layout.fillWidth: true
                    text: localized("merge_email_hint")
                    style: Label.Caption
                    color: Theme.secondaryText
                }
                ActionButton {
                    Layout.fillWidth: true
                    Layout.topMargin: 4
                    text: localized("merge_email_submit")
                    kind: ActionButton.Prominent
                    size: 38
                    enabled: layers.links.canSubmitEmail
                    busy: layers.links.email.isBusy
                    onClicked: layers.links.submitEmailMerge()
                }
            }
        }
    }
    AlertDialog {
        value: layers.links.mergeQuestion
        title: localized("merge_accounts_confirm_title")
        text: shown ?? ""
        onDismissed: layers.links.dismissQuestion()
        actions: [
            AlertAction { text: localized("cancel"); cancels: true },
            AlertAction { text: localized("merge_merge_button"); onTriggered: layers.links.confirmMerge() }
        ]
    }
    AlertDialog {
        value: layers.links.linkError
        title: localized("merge_link_error_title")
        text: shown ?? ""
        onDismissed: layers.links.linkError = ""
        actions: AlertAction { text: localized("ok"); cancels: true }
    }
    AlertDialog {
        value: layers.links.linkSuccess
        title: localized("merge_success_title")
        text: shown ?? ""
        onDismissed: {
            layers.links.linkSuccess = ""
            layers.linked()
        }
        actions: AlertAction { text: localized("ok"); cancels: true }
    }
}
