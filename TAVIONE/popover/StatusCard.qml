import QtQuick
import TAVIONE
import TAVIUIKit

/// The large card that tells the state of the connection, and switches it.
PressableCard {
    id: card

    /// A ConnectionModel.Look, and its colour.
    property int look
    property color tint
    property bool isOnRelay
    property real discSize: 46
    readonly property bool isOn: look === ConnectionModel.On
    property real glow: isOn ? 1 : 0

    padding: 13
    radius: 12
    color: Qt.tint(Qt.tint(Theme.appBackgroundTop, Theme.fieldFill), Qt.alpha(Theme.successAccent, 0.12 * glow))
    borderColor: isOn ? Qt.alpha(Theme.successAccent, 0.45) : Theme.outline

    Behavior on glow { enabled: card.Motion.allowed; NumberAnimation { duration: 350; easing.type: Easing.InOutQuad } }

    Item {
        implicitHeight: column.height

        Column {
            id: column
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width
            spacing: 9

            Rectangle {
                anchors.horizontalCenter: parent.horizontalCenter
                width: card.discSize
                height: width
                radius: width / 2
                color: card.isOnRelay ? Theme.accentFill : Qt.alpha(card.tint, 0.2 + 0.8 * card.glow)
                border.width: card.isOnRelay ? 2.5 : 0
                border.color: Theme.successAccent

                Spinner {
                    id: spinner
                    anchors.centerIn: parent
                    running: card.look === ConnectionModel.Busy
                    size: card.discSize * 0.42
                    color: card.tint
                }
                Symbol {
                    anchors.centerIn: parent
                    visible: !spinner.running
                    name: "power"
                    size: card.discSize * 0.46
                    color: card.isOn ? Theme.inkOn(parent.color) : card.look === ConnectionModel.Off ? Theme.primaryText : card.tint
                }
            }
            Label {
                width: parent.width
                text: card.text
                style: Label.Title3
                font.weight: Font.DemiBold
                horizontalAlignment: Text.AlignHCenter
                Accessible.ignored: true
            }
        }
    }
}
