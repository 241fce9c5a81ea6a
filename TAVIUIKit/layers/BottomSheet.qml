import QtQuick
import TAVIUIKit

/// A sheet that rises from the lower edge of its window.
ModalLayer {
    id: sheet

    default property Component content

    dimming: 0.45

    body: Item {
        Rectangle {
            anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 12 }
            width: Math.min(460, parent.width - 24)
            height: Math.min(Math.max(360, Math.min(parent.height - 40, 620)), parent.height - 24)
            radius: 16
            color: Theme.cardBackground
            transform: Translate { y: (1 - sheet.presence) * 120 }
            Shadow { blur: 24; offset: -6 }
            MouseArea { anchors.fill: parent }

            Loader {
                anchors.fill: parent
                focus: true
                clip: true
                sourceComponent: sheet.content
            }
            Rectangle {
                anchors.fill: parent
                radius: 16
                color: "transparent"
                border.color: Theme.outline
            }
        }
    }
}
