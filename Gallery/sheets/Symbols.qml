import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 804

    Flow {
        Layout.fillWidth: true
        spacing: 8

        Repeater {
            model: symbolNames.filter(name => name !== "glow")
            Card {
                required property string modelData
                width: 100
                height: 84
                padding: 8
                Column {
                    anchors.fill: parent
                    spacing: 8
                    Row {
                        anchors.horizontalCenter: parent.horizontalCenter
                        spacing: 6
                        Symbol { name: modelData; size: 24 }
                        Symbol { name: modelData; anchors.bottom: parent.bottom }
                        Symbol { name: modelData; size: 24; color: Theme.accentFill; plate: Qt.alpha(Theme.accentFill, 0.3) }
                    }
                    Label {
                        width: parent.width
                        text: modelData
                        style: Label.Caption2
                        color: Theme.secondaryText
                        horizontalAlignment: Text.AlignHCenter
                        lines: 2
                        wrapMode: Text.WrapAnywhere
                    }
                }
            }
        }
    }
}
