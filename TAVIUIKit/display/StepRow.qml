import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// One step of something that takes several; `value` is its StepState.
RowLayout {
    id: step

    property int value: StepState.Waiting
    property string text
    /// A second, smaller line: what was found.
    property string detail
    property color failedColor: Theme.errorAccent

    spacing: 10
    Accessible.role: Accessible.ListItem
    Accessible.name: text
    Accessible.description: [localized("a11y_step_waiting"), localized("a11y_step_running"), localized("a11y_step_done"),
        localized("a11y_step_failed")][value]

    Item {
        Layout.alignment: Qt.AlignTop
        implicitWidth: 18
        implicitHeight: 18
        Symbol {
            visible: !spinner.running
            name: ["circle", "", "checkmark.circle.fill", "xmark.circle.fill"][step.value]
            size: 15
            color: step.value === StepState.Done ? Theme.successAccent
                : step.value === StepState.Failed ? step.failedColor : Theme.tertiaryText
        }
        Spinner {
            id: spinner
            running: step.value === StepState.Running
            size: 15
            color: Theme.primaryText
        }
    }
    ColumnLayout {
        spacing: 2
        Label {
            Layout.fillWidth: true
            text: step.text
            font.weight: step.value === StepState.Running ? Font.DemiBold : Font.Normal
            color: step.value === StepState.Waiting ? Theme.secondaryText : Theme.primaryText
            Accessible.ignored: true
        }
        Label {
            Layout.fillWidth: true
            visible: text
            text: step.detail
            style: Label.Caption
            color: Theme.secondaryText
        }
    }
}
