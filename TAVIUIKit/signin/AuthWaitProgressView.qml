import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The card that a person watches while a sign-in runs: its steps, a line of news, and after a while a way out.
Card {
    id: view

    property string title: localized("auth_wait_title")
    property bool showsCard: true
    property bool cancellable: true
    property real cancelAfter: 10

    signal cancelled()

    Theme.dark: true
    implicitWidth: 340
    padding: 20
    radius: 18
    color: showsCard ? Qt.rgba(0.09, 0.11, 0.16, 0.96) : "transparent"
    borderWidth: showsCard ? 1 : 0

    AuthWaitProgressModel { id: viewModel; cancelAfter: view.cancelAfter; onScreen: view.Motion.onScreen }

    data: Announcement { words: view.title }
    contentItem: ColumnLayout {
        spacing: 14

        Label { Layout.fillWidth: true; text: view.title; style: Label.Title3; font.weight: Font.DemiBold }
        ProgressLine { Layout.fillWidth: true; value: viewModel.fraction; tint: Theme.successAccent }
        ColumnLayout {
            spacing: 8
            Repeater {
                model: viewModel.steps.length
                StepRow {
                    required property int index
                    text: viewModel.steps[index] ?? ""
                    value: viewModel.states[index] ?? StepState.Waiting
                    failedColor: Theme.warningAccent
                }
            }
        }
        Label {
            Layout.fillWidth: true
            visible: text
            text: viewModel.note
            style: Label.Callout
            color: Theme.secondaryText
        }
        ActionButton {
            Layout.fillWidth: true
            visible: view.cancellable && viewModel.offersCancel
            text: localized("cancel")
            size: 40
            onClicked: view.cancelled()
        }
    }
}
