import QtQuick
import TAVIUIKit

/// A switch that shows the model's value and nothing else. A press only asks for the other one: when the
/// model refuses, the switch has never moved.
///
///     ModelSwitch { text: "Start at login"; value: viewModel.atLogin; onEdited: value => viewModel.setAtLogin(value) }
Pressable {
    id: toggle

    property bool value
    property color tint: Theme.successAccent

    signal edited(bool value)

    implicitWidth: 40
    implicitHeight: 24
    // A row that is off as a whole has dimmed it already.
    opacity: enabled || !parent.enabled ? 1 : 0.45
    checkable: true
    checked: value
    onClicked: edited(!value)

    background: Rectangle {
        radius: height / 2
        color: toggle.value ? toggle.tint : Theme.inputBorder
        Behavior on color { ColorAnimation { duration: 150 } }
        FocusRing { control: toggle }
    }
    contentItem: Item {
        Rectangle {
            readonly property bool atEnd: toggle.value !== toggle.mirrored
            x: atEnd ? parent.width - width - 2 : 2
            y: 2
            width: height + (toggle.down ? 3 : 0)
            height: parent.height - 4
            radius: height / 2
            color: "white"
            Behavior on x { NumberAnimation { duration: 150; easing.type: Easing.OutCubic } }
            Shadow { visible: toggle.enabled; blur: 4; offset: 1; strength: 0.5 }
        }
    }
}
