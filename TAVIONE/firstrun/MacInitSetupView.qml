import QtQuick
import TAVIONE
import TAVIUIKit

/// What the first setup is doing, and the steps that are done.
CentredColumn {
    id: view

    readonly property bool running: viewModel.phase === MacInitSetupModel.Running
    readonly property bool restricted: viewModel.phase === MacInitSetupModel.RestrictedArea
    readonly property bool stuck: viewModel.phase === MacInitSetupModel.NeedsVPN
    readonly property bool done: viewModel.phase === MacInitSetupModel.Done

    MacInitSetupModel { id: viewModel }

    Symbol {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: !view.restricted
        name: view.done ? "checkmark.seal.fill" : view.stuck ? "globe.asia.australia" : "shield.lefthalf.filled"
        size: view.stuck ? 48 : 52
        color: view.done ? Theme.successAccent : view.stuck ? Theme.warningAccent : Theme.accentFill
    }
    CentredLabel {
        visible: !view.running
        text: view.done ? localized("mac_init_done") : localized("init_restricted_area")
        style: Label.Title2
        font.weight: Font.DemiBold
    }
    CentredLabel {
        visible: view.restricted || view.stuck
        text: localized("init_restricted_wait")
        color: Theme.secondaryText
    }
    CentredLabel {
        visible: view.stuck
        text: localized("mac_init_connect_hint")
        color: Theme.readable(Theme.warningAccent, Theme.ground)
    }
    Spinner {
        anchors.horizontalCenter: parent.horizontalCenter
        running: view.running || view.restricted
        size: 20
    }
    CentredLabel {
        id: status
        visible: text
        text: viewModel.statusText
        color: view.restricted ? Theme.warningAccent : Theme.secondaryText
        SequentialAnimation on opacity {
            running: view.restricted && status.Motion.allowed
            loops: Animation.Infinite
            onStopped: status.opacity = 1
            NumberAnimation { to: 0.3; duration: 1000; easing.type: Easing.InOutQuad }
            NumberAnimation { to: 1; duration: 1000; easing.type: Easing.InOutQuad }
        }
    }
    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        visible: view.restricted || view.stuck
        spacing: 10
        ActionButton {
            visible: view.stuck
            kind: ActionButton.Prominent
            text: localized("retry")
            onClicked: viewModel.retry()
        }
        ActionButton { visible: view.stuck; text: localized("skip"); onClicked: viewModel.skip() }
        ActionButton { visible: view.restricted; text: localized("cancel"); onClicked: viewModel.cancel() }
    }
    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 6
        Repeater {
            model: viewModel.steps
            StepRow {
                required property string modelData
                anchors.left: parent?.left
                width: Math.min(implicitWidth, status.width)
                value: StepState.Done
                text: modelData
            }
        }
    }
}
