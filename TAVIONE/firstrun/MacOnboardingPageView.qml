import QtQuick
import TAVIONE
import TAVIUIKit

/// One illustrated page of the tour.
CentredColumn {
    id: view

    property string symbol
    property color tint
    property string title
    property string detail
    /// A symbol and a text each.
    property var features: []

    Accessible.role: Accessible.Notification
    Accessible.name: title

    Rectangle {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 76
        height: width
        radius: width / 2
        color: Qt.alpha(view.tint, 0.15)
        Symbol { anchors.centerIn: parent; name: view.symbol; size: 34; color: view.tint }
    }
    CentredLabel { id: heading; text: view.title; font.pixelSize: 28; font.weight: Font.Bold }
    CentredLabel { visible: text; text: view.detail; style: Label.Title3; color: Qt.alpha(Theme.primaryText, 0.7); bottomPadding: 6 }
    Column {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 10
        Repeater {
            model: view.features
            MacConsentItem {
                required property var modelData
                maximumWidth: heading.width
                symbol: modelData[0]
                text: modelData[1]
                tint: Theme.successAccent
            }
        }
    }
}
