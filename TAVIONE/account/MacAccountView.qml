import QtQuick
import TAVIONE
import TAVIUIKit

/// The settings' tab of the account: profile, identities and devices, and the two ways out.
Item {
    readonly property bool onScreen: Motion.onScreen

    onOnScreenChanged: MacAccountModel.setShown(onScreen)

    EmptyState {
        visible: !MacAccountModel.isSignedIn
        anchors.centerIn: parent
        width: parent.width - 40
        symbol: "person.circle"
        title: localized("account_signed_out")
    }
    GroupedForm {
        visible: MacAccountModel.isSignedIn
        anchors.fill: parent
        focus: true

        FormSection {
            header: localized("profile_section")

            FormRow {
                visible: !MacAccountModel.hasProfile
                text: MacAccountModel.isLoading ? localized("loading") : localized("unable_load_profile")
                busy: MacAccountModel.isLoading
            }
            EditableRow {
                visible: MacAccountModel.hasProfile
                text: localized("username")
                valueText: MacAccountModel.name
                editing: MacAccountModel.isEditingName
                value: MacAccountModel.editedName
                busy: editing && MacAccountModel.isSavingProfile
                onEditAsked: MacAccountModel.editName()
                onEdited: value => MacAccountModel.editedName = value
                onSaved: MacAccountModel.saveName()
                onCancelled: MacAccountModel.isEditingName = false
            }
            FormRow { visible: MacAccountModel.hasProfile; text: localized("account_id"); valueText: MacAccountModel.id }
            FormRow { visible: MacAccountModel.hasProfile && !MacAccountModel.isEmailEditable; text: localized("email_field"); valueText: MacAccountModel.email }
            EditableRow {
                visible: MacAccountModel.isEmailEditable
                text: localized("email_field")
                valueText: MacAccountModel.email
                editing: MacAccountModel.isEditingEmail
                value: MacAccountModel.editedEmail
                kind: InputField.Address
                busy: editing && MacAccountModel.isSavingProfile
                onEditAsked: MacAccountModel.editEmail()
                onEdited: value => MacAccountModel.editedEmail = value
                onSaved: MacAccountModel.saveEmail()
                onCancelled: MacAccountModel.isEditingEmail = false
            }
            Problem { text: MacAccountModel.profileError }
            Repeater {
                model: MacAccountModel.identities
                FormRow {
                    id: identity
                    required property accountIdentity modelData
                    required property int index

                    text: index === 0 ? localized("account_type") : ""
                    SelectableLabel { text: identity.modelData.detail; color: Theme.secondaryText; activeFocusOnTab: false }
                    Badge { symbol: identity.modelData.icon; text: identity.modelData.title; tint: Theme.linkBlue }
                }
            }
            FormRow {
                visible: MacAccountModel.hasProfile && MacAccountModel.identities.length === 0
                text: localized("account_type")
                valueText: MacAccountModel.isGuest || MacAccountModel.isLoading ? "" : localized("unable_load_profile")
                Badge { visible: MacAccountModel.isGuest; symbol: "desktopcomputer"; text: localized("device_account_type"); tint: Theme.warningAccent }
            }
            ActionRow {
                visible: MacAccountModel.isGuest
                text: MacAccountModel.hasApple ? localized("link_to_apple_title") : localized("link_account_title")
                symbol: "link"
                symbolColor: Theme.linkBlue
                mark: "chevron.right"
                onClicked: MacAccountModel.offerLink()
            }
        }
        FormSection {
            header: localized("devices_section")

            FormRow {
                text: MacAccountModel.devices.count ? localized("active_devices")
                    : MacAccountModel.devices.isLoading ? localized("loading")
                    : MacAccountModel.devices.loadError ? localized("devices_not_loaded") : localized("no_devices_registered")
                valueText: MacAccountModel.devices.count ? numberText(MacAccountModel.devices.count) : ""
                busy: !MacAccountModel.devices.count && MacAccountModel.devices.isLoading
            }
            Problem { text: MacAccountModel.devices.actionError }
            Repeater {
                model: MacAccountModel.devices.rows
                MacDeviceRow {
                    required property deviceRow modelData
                    device: modelData
                    onRemoved: MacAccountModel.devices.remove(modelData.id)
                }
            }
        }
        FormSection {
            enabled: !MacAccountModel.isDeleting

            ActionRow { text: localized("logout"); onClicked: MacAccountModel.signOut() }
            ActionRow {
                text: localized("delete_account")
                destructive: true
                busy: MacAccountModel.isDeleting
                onClicked: MacAccountModel.requestAccountDeletion()
            }
        }
    }

    component Problem: FormRow {
        id: problem
        visible: text
        data: Announcement { words: problem.text }
        symbol: "exclamationmark.circle.fill"
        destructive: true
    }

    Sheet {
        value: MacAccountModel.showLinkToApple
        minimumWidth: 360
        minimumHeight: 300
        idealWidth: 360
        onDismissed: MacAccountModel.showLinkToApple = false

        Item {
            EmptyState {
                anchors.centerIn: parent
                width: parent.width - 60
                symbol: "link.circle.fill"
                tint: Theme.linkBlue
                title: localized("link_to_apple_title")
                text: localized("link_to_apple_description")
                ActionButton { text: localized("cancel"); onClicked: MacAccountModel.showLinkToApple = false }
                ActionButton { text: localized("link_with_apple"); symbol: "apple.logo"; kind: ActionButton.Prominent; onClicked: MacAccountModel.linkApple() }
            }
        }
    }
    Sheet {
        value: MacAccountModel.showMergeSheet
        title: localized("merge_title")
        minimumWidth: 420
        idealWidth: 480
        idealHeight: 560
        onDismissed: MacAccountModel.closeMerge()
        MacAccountMergeView {}
    }
    AlertDialog {
        z: 1
        value: MacAccountModel.linkError
        title: localized("merge_link_error_title")
        text: shown ?? ""
        onDismissed: MacAccountModel.linkError = ""
        actions: [
            AlertAction { text: localized("ok"); cancels: true },
            AlertAction { text: localized("merge_title"); onTriggered: MacAccountModel.openMerge() }
        ]
    }
    AlertDialog {
        value: MacAccountModel.showDeleteAccountConfirmation
        title: localized("delete_account")
        text: localized("delete_account_confirmation")
        onDismissed: MacAccountModel.showDeleteAccountConfirmation = false
        actions: [
            AlertAction { text: localized("cancel"); cancels: true },
            AlertAction { text: localized("delete"); destructive: true; onTriggered: MacAccountModel.deleteAccount() }
        ]
    }
}
