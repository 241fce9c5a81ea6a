import QtQuick
import TAVIUIKit

/// Holds a window still while something is done that must not be disturbed.
ModalLayer {
    id: overlay

    property string text

    dismissable: false
    dimming: 0.4

    Item {
        Rectangle {
            anchors.centerIn: parent
            width: overlay.text ? Math.min(260, parent.width - 48) : 96
            height: content.height + 48
            radius: 18
            color: Theme.cardBackground
            border.color: Theme.outline
            scale: 0.94 + 0.06 * overlay.presence
            Shadow { blur: 24; offset: 8 }

            Column {
                id: content
                anchors.centerIn: parent
                width: parent.width - 48
                spacing: 14
                Spinner {
                    anchors.horizontalCenter: parent.horizontalCenter
                    size: 28
                }
                Label {
                    width: parent.width
                    visible: text
                    text: overlay.text
                    color: Theme.secondaryText
                    horizontalAlignment: Text.AlignHCenter
                    Accessible.role: Accessible.AlertMessage
                }
            }
        }
    }
}
