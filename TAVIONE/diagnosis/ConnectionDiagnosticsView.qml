import QtQuick
import TAVIONE
import TAVIUIKit

/// Runs the diagnosis of the connection, and tells the code of its report.
GroupedForm {
    id: view

    readonly property bool isRunning: viewModel.isRunning

    spacing: 18
    // Progress and outcome stand at the top, the button far below.
    onIsRunningChanged: scrollTo(0)

    ConnectionDiagnosticsModel { id: viewModel }

    FormSection {
        visible: viewModel.isRunning
        FormRow {
            text: localized("diag_running")
            leading: Spinner { anchors.horizontalCenter: parent.horizontalCenter }
            Digits { text: viewModel.progressText; color: Theme.secondaryText }
        }
    }
    FormSection {
        visible: viewModel.code
        DiagnosisOutcome {
            width: parent.width
            isSent: viewModel.isSent
            code: viewModel.code
            onResendAsked: viewModel.retryUpload()
        }
    }
    FormSection {
        visible: !viewModel.isRunning
        header: localized("diag_reason_title")
        Repeater {
            model: viewModel.reasons
            ActionRow {
                required property diagnosisReason modelData
                readonly property bool isChosen: modelData.key === viewModel.reason

                text: modelData.text
                mark: isChosen ? "checkmark" : ""
                markColor: Theme.successAccent
                checkable: true
                checked: isChosen
                onClicked: viewModel.toggleReason(modelData.key)
            }
        }
    }
    TextBox {
        id: comment
        objectName: "comment"
        width: parent.width
        visible: !viewModel.isRunning
        title: localized("diag_comment_hint")
        minimumLines: 2
        lines: 6
        value: viewModel.comment
        onEdited: value => {
            viewModel.comment = value
            // What was too long leaves the value as it was.
            Qt.callLater(comment.showValue) // qmllint disable type
        }
    }
    FormSection {
        visible: viewModel.isUnsent
        header: localized("diag_checks_header")
        Repeater {
            model: viewModel.checks
            FormRow {
                required property diagnosisRow modelData

                text: modelData.text
                detail: modelData.detail
                valueText: modelData.duration
                leading: Symbol {
                    anchors.horizontalCenter: parent.horizontalCenter
                    name: modelData.hasPassed ? "checkmark.circle.fill" : modelData.hasFailed ? "xmark.circle.fill" : "minus.circle"
                    size: 15
                    color: modelData.hasPassed ? Theme.successAccent : modelData.hasFailed ? Theme.errorAccent : Theme.secondaryText
                    Accessible.ignored: !Accessible.name
                    Accessible.role: Accessible.Graphic
                    Accessible.name: modelData.hasPassed ? localized("a11y_step_done") : modelData.hasFailed ? localized("a11y_step_failed") : ""
                }
            }
        }
    }
    Column {
        width: parent.width
        spacing: 8
        ActionButton {
            objectName: "run"
            width: parent.width
            kind: ActionButton.Prominent
            size: 40
            text: viewModel.buttonText
            busy: viewModel.isRunning
            onClicked: viewModel.run()
        }
        Label {
            width: parent.width
            leftPadding: 14
            rightPadding: 14
            text: localized("diag_privacy_note")
            style: Label.Caption
            color: Theme.secondaryText
        }
    }
}
