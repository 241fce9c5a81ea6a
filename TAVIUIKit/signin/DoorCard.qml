import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The door of another service's identity.
PressableCard {
    id: card

    property string symbol
    property color tint: Theme.primaryText
    property string detail
    property bool busy: false

    Layout.fillWidth: true
    Layout.fillHeight: true
    Layout.preferredWidth: 1
    padding: 12
    radius: 16
    color: Qt.rgba(1, 1, 1, 0.1)
    borderColor: Qt.rgba(1, 1, 1, 0.18)
    Accessible.description: detail

    ColumnLayout {
        spacing: 2
        Item {
            Layout.alignment: Qt.AlignHCenter
            Layout.bottomMargin: 4
            implicitWidth: 32
            implicitHeight: 32
            Symbol { anchors.centerIn: parent; visible: !card.busy; name: card.symbol; size: 26; color: card.tint }
            Spinner { anchors.centerIn: parent; running: card.busy; size: 22; color: Theme.primaryText }
        }
        Label { Layout.fillWidth: true; text: card.text; style: Label.Headline; horizontalAlignment: Text.AlignHCenter; Accessible.ignored: true }
        Label {
            Layout.fillWidth: true
            Layout.fillHeight: true
            text: card.detail
            style: Label.Callout
            color: Theme.secondaryText
            horizontalAlignment: Text.AlignHCenter
            Accessible.ignored: true
        }
    }
}
