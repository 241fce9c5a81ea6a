import QtQuick
import TAVIUIKit

/// Three dots that pulse in turn while the assistant writes.
Rectangle {
    objectName: "typing"
    implicitWidth: dots.width + 28
    implicitHeight: dots.height + 22
    radius: 16
    color: "#333333"
    Accessible.role: Accessible.Animation
    Accessible.name: localized("a11y_assistant_typing")

    Row {
        id: dots
        anchors.centerIn: parent
        spacing: 4

        Repeater {
            model: 3
            Rectangle {
                id: dot
                required property int index
                width: 7
                height: 7
                radius: 3.5
                color: "#a0a0a6"

                SequentialAnimation on scale {
                    running: Motion.allowed
                    PauseAnimation { duration: dot.index * 200 }
                    SequentialAnimation {
                        loops: Animation.Infinite
                        NumberAnimation { to: 0.5; duration: 600; easing.type: Easing.InOutQuad }
                        NumberAnimation { to: 1; duration: 600; easing.type: Easing.InOutQuad }
                    }
                }
            }
        }
    }
}
