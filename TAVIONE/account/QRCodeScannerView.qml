import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Where the merge code of another account is typed or pasted. `finished` asks for the screen to be closed.
ScrollArea {
    id: view

    signal finished()

    /// Does what the prominent button does. A key that is still held from the field must not merge two accounts.
    function goOn(key) {
        if (key.isAutoRepeat)
            return
        if (viewModel.phase === QRCodeScannerModel.Preview)
            viewModel.confirmMerge()
        else if (viewModel.phase === QRCodeScannerModel.Failure)
            viewModel.tryAgain()
        else if (viewModel.phase === QRCodeScannerModel.Success)
            finished()
    }

    // It gets the keyboard with what there is to agree to, and with the outcome. Before, its sheet is read.
    Accessible.role: Accessible.AlertMessage
    Accessible.name: viewModel.phase === QRCodeScannerModel.Preview
        ? `${preview.title}\n${source.title}\n${source.name}\n${target.title}\n${target.name}\n${disclaimer.text}`
        : viewModel.phase === QRCodeScannerModel.Success ? `${success.title}\n${success.text}`
        : viewModel.phase === QRCodeScannerModel.Failure ? `${failure.title}\n${failure.text}` : localized("merge_in_progress")
    Accessible.ignored: entry.visible
    Keys.onReturnPressed: event => goOn(event)
    Keys.onEnterPressed: event => goOn(event)

    component Remark: Label {
        Layout.fillWidth: true
        style: Label.Footnote
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    component MainButton: ActionButton {
        Layout.fillWidth: true
        kind: ActionButton.Prominent
        size: 38
    }
    component AccountCard: FormSection {
        property alias title: account.detail
        property alias name: account.text
        property alias symbol: account.symbol
        Layout.fillWidth: true
        visible: name
        FormRow { id: account; symbolColor: Theme.secondaryText }
    }

    QRCodeScannerModel { id: viewModel }

    ColumnLayout {
        width: parent.width
        ColumnLayout {
            id: entry
            visible: viewModel.phase === QRCodeScannerModel.Input || viewModel.phase === QRCodeScannerModel.Checking
            spacing: 12
            onVisibleChanged: {
                (visible ? code : view).forceActiveFocus()
                code.selectAll()
            }

            EmptyState {
                Layout.topMargin: 12
                symbol: "person.2.badge.key.fill"
                tint: Theme.accentFill
                title: localized("merge_enter_code_title")
                text: localized("merge_enter_code_description")
            }
            Remark { text: localized("merge_enter_code_accepts") }
            InputField {
                id: code
                Layout.fillWidth: true
                focus: true
                kind: InputField.Address
                title: localized("merge_code_label")
                placeholderText: localized("merge_code_placeholder")
                readOnly: viewModel.phase === QRCodeScannerModel.Checking
                value: viewModel.codeText
                onEdited: value => viewModel.codeText = value
                onAccepted: viewModel.submitCode()
            }
            MainButton {
                text: localized("merge_authorize_button")
                enabled: viewModel.canSubmit
                busy: viewModel.phase === QRCodeScannerModel.Checking
                onClicked: viewModel.submitCode()
            }
        }
        ColumnLayout {
            visible: viewModel.phase === QRCodeScannerModel.Preview
            spacing: 8

            EmptyState { id: preview; symbol: "checkmark.circle.fill"; tint: Theme.successAccent; title: localized("merge_preview_title") }
            AccountCard { id: source; title: localized("merge_source_account"); name: viewModel.sourceAccount; symbol: "paperplane.fill" }
            Symbol {
                Layout.alignment: Qt.AlignHCenter
                visible: viewModel.sourceAccount && viewModel.targetAccount
                name: "arrow.down"
                size: 15
                color: Theme.secondaryText
            }
            AccountCard { id: target; title: localized("merge_target_account"); name: viewModel.targetAccount; symbol: "iphone" }
            Remark { id: disclaimer; Layout.topMargin: 4; Layout.bottomMargin: 4; text: localized("merge_preview_disclaimer") }
            MainButton { text: localized("merge_confirm_button"); onClicked: viewModel.confirmMerge() }
            ActionButton { Layout.alignment: Qt.AlignHCenter; text: localized("cancel"); kind: ActionButton.Link; onClicked: viewModel.cancelPendingMerge() }
        }
        ColumnLayout {
            id: merging
            visible: viewModel.phase === QRCodeScannerModel.Merging
            Layout.topMargin: 140
            spacing: 16
            Spinner { Layout.alignment: Qt.AlignHCenter; size: 26; running: merging.visible }
            Remark { text: localized("merge_in_progress") }
        }
        EmptyState {
            id: success
            visible: viewModel.phase === QRCodeScannerModel.Success
            Layout.topMargin: 70
            symbol: "person.2.fill"
            tint: Theme.successAccent
            title: localized("merge_success_title")
            text: localized("merge_success_description") + (viewModel.outcome ? "\n" + viewModel.outcome : "")
            ActionButton { text: localized("ok"); kind: ActionButton.Prominent; onClicked: view.finished() }
        }
        EmptyState {
            id: failure
            visible: viewModel.phase === QRCodeScannerModel.Failure
            Layout.topMargin: 70
            symbol: "xmark.circle.fill"
            tint: Theme.errorAccent
            title: viewModel.failureTitle
            text: viewModel.outcome
            ActionButton { text: localized("cancel"); onClicked: view.finished() }
            ActionButton { text: localized("retry"); kind: ActionButton.Prominent; onClicked: viewModel.tryAgain() }
        }
    }
}
