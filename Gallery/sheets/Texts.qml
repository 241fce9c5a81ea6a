import QtQuick
import TAVIUIKit

Rectangle {
    width: 420
    height: 200
    color: Theme.appBackgroundTop

    Label {
        anchors.centerIn: parent
        text: "Protected <b>as typed</b>"
    }
    Rectangle {
        Theme.dark: false
        width: 120
        height: 40
        color: Theme.cardBackground
        Label {
            anchors.centerIn: parent
            text: "always light"
        }
    }
}
