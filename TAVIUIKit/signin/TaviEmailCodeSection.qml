import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The e-mail door of the sign-in screen.
ColumnLayout {
    id: section

    property color tint: Theme.successAccent
    readonly property int phase: emailModel.phase
    readonly property bool busy: emailModel.busy

    signal succeeded()

    component Link: ActionButton { kind: ActionButton.Link; size: 26 }

    spacing: 10
    onPhaseChanged: [address, code, password][phase].forceActiveFocus()

    TaviEmailCodeModel { id: emailModel; onSucceeded: section.succeeded() }

    RowLayout {
        visible: section.phase === TaviEmailCodeModel.Email
        spacing: 8
        InputField {
            id: address
            objectName: "email"
            Layout.fillWidth: true
            implicitHeight: 44
            focus: section.phase === TaviEmailCodeModel.Email
            kind: InputField.Address
            title: localized("auth_email_placeholder")
            value: emailModel.email
            onEdited: value => emailModel.email = value
            onAccepted: emailModel.requestCode()
        }
        ActionButton {
            objectName: "requestCode"
            implicitWidth: 44
            padding: 0
            size: 44
            kind: emailModel.isEmailValid ? ActionButton.Prominent : ActionButton.Bordered
            tint: section.tint
            symbol: "arrow.right"
            busy: emailModel.busy
            enabled: emailModel.isEmailValid && !busy
            Accessible.name: localized("auth_send_code")
            onClicked: emailModel.requestCode()
        }
    }

    RowLayout {
        visible: section.phase !== TaviEmailCodeModel.Email
        Label {
            Layout.fillWidth: true
            text: section.phase === TaviEmailCodeModel.Code && emailModel.isSent ? localized("auth_code_sent_to", emailModel.sentTo) : emailModel.sentTo
            style: Label.Callout
            color: Theme.secondaryText
        }
        Link { text: localized("auth_change_email"); tint: section.tint; onClicked: emailModel.changeEmail() }
    }

    InputField {
        id: code
        objectName: "code"
        Layout.fillWidth: true
        visible: section.phase === TaviEmailCodeModel.Code
        focus: section.phase === TaviEmailCodeModel.Code
        kind: InputField.Code
        title: localized("auth_code_placeholder")
        readOnly: emailModel.busy
        filter: text => emailModel.digitsOf(text)
        value: emailModel.code
        onEdited: value => emailModel.code = value
        Spinner {
            anchors { right: parent.right; rightMargin: 16; verticalCenter: parent.verticalCenter }
            running: emailModel.busy
        }
    }
    RowLayout {
        visible: code.visible
        Link {
            text: emailModel.resendText
            tint: enabled ? section.tint : Theme.tertiaryText
            opacity: 1
            enabled: emailModel.canResend
            onClicked: {
                code.forceActiveFocus()
                emailModel.requestCode()
            }
        }
        Item { Layout.fillWidth: true }
        Link {
            visible: emailModel.hasPassword
            text: localized("auth_use_password")
            tint: section.tint
            onClicked: emailModel.showPhase(TaviEmailCodeModel.Password)
        }
    }

    InputField {
        id: password
        objectName: "password"
        Layout.fillWidth: true
        implicitHeight: 44
        visible: section.phase === TaviEmailCodeModel.Password
        kind: InputField.Password
        title: localized("auth_password_placeholder")
        value: emailModel.password
        onEdited: value => emailModel.password = value
        onAccepted: emailModel.submitPassword()
    }
    RowLayout {
        visible: password.visible
        Link { text: localized("auth_use_code_instead"); tint: section.tint; onClicked: emailModel.showPhase(TaviEmailCodeModel.Code) }
        Item { Layout.fillWidth: true }
        ActionButton {
            kind: ActionButton.Prominent
            tint: section.tint
            text: localized("auth_sign_in")
            busy: emailModel.busy
            enabled: emailModel.password && !busy
            onClicked: emailModel.submitPassword()
        }
    }

    Label {
        Layout.fillWidth: true
        visible: text
        text: emailModel.error
        style: Label.Callout
        color: Theme.errorText
        Accessible.role: Accessible.Notification
    }

    Sheet {
        // It takes no room in the column.
        visible: false
        value: emailModel.asksToMerge
        idealWidth: 380
        onDismissed: emailModel.declineMerge()
        MergeConfirmationView { viewModel: emailModel; tint: section.tint }
    }
}
