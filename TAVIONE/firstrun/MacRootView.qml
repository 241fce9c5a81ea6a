import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The page of the sign-in window.
FocusScope {
    id: view

    property bool startAtSignIn: false

    component Line: Label {
        Layout.fillWidth: true
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }

    focus: true
    Component.onCompleted: viewModel.open(startAtSignIn)

    MacRootModel { id: viewModel }

    Loader {
        anchors.fill: parent
        active: viewModel.face === MacRootModel.Doors
        focus: active
        sourceComponent: MacAuthView { focus: true; showSkip: viewModel.showSkip; returningSignIn: viewModel.returningSignIn }
    }
    Loader {
        anchors.fill: parent
        active: viewModel.face === MacRootModel.Gate
        sourceComponent: AppleSignInPromptView {
            mode: AppleSignInPromptView.NewUserGate
            hasOtherOptions: true
            onSkipped: viewModel.skipGate()
            onOtherOptionsAsked: viewModel.chooseOtherOptions()
        }
    }

    ColumnLayout {
        id: waiting

        readonly property bool isProblem: viewModel.face === MacRootModel.Problem

        anchors.centerIn: parent
        width: Math.min(parent.width - 64, 340)
        visible: viewModel.face !== MacRootModel.Doors && viewModel.face !== MacRootModel.Gate
        spacing: 12

        Spinner { Layout.alignment: Qt.AlignHCenter; running: !waiting.isProblem; size: 28 }
        Line { visible: viewModel.face === MacRootModel.Connecting; text: localized("connection_connecting") }
        Line { visible: viewModel.waitEscapeVisible; text: localized("wait_taking_long"); style: Label.Callout }

        EmptyState {
            visible: waiting.isProblem
            symbol: "wifi.exclamationmark"
            tint: Theme.warningAccent
            title: localized("problem_connection_title")
            text: localized("problem_connection_tips")
        }

        ColumnLayout {
            Layout.alignment: Qt.AlignHCenter
            Layout.topMargin: 8
            visible: waiting.isProblem || viewModel.waitEscapeVisible
            opacity: visible ? 1 : 0
            spacing: 12
            Behavior on opacity { NumberAnimation { duration: 250; easing.type: Easing.InOutQuad } }

            ActionButton {
                Layout.alignment: Qt.AlignHCenter
                kind: ActionButton.Prominent
                tint: Theme.successAccent
                size: 36
                symbol: "arrow.clockwise"
                text: localized("retry")
                onClicked: viewModel.startAuthFlow()
            }
            ActionButton {
                Layout.alignment: Qt.AlignHCenter
                kind: ActionButton.Link
                text: localized("sign_in_manually")
                onClicked: viewModel.signInManually()
            }
        }
    }
}
