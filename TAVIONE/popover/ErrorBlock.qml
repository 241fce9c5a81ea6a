import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// What went wrong with the connection, and the one thing to do about it.
Card {
    id: block

    property alias text: message.text
    property alias detail: detail.text
    property alias action: button.text

    signal triggered()

    padding: 10
    leftPadding: 14
    rightPadding: 14
    radius: 10
    color: Qt.alpha(Theme.errorAccent, 0.12)
    borderWidth: 0

    contentItem: RowLayout {
        spacing: 10

        Symbol { name: "exclamationmark.triangle.fill"; size: 15; color: Theme.errorAccent }
        ColumnLayout {
            spacing: 2
            Label {
                id: message
                Layout.fillWidth: true
                style: Label.Callout
                font.weight: Font.DemiBold
                color: Theme.errorText
            }
            Label {
                id: detail
                Layout.fillWidth: true
                visible: text
                style: Label.Caption
                color: Qt.alpha(Theme.primaryText, 0.75)
                lines: 4
            }
            ActionButton {
                id: button
                Layout.maximumWidth: block.availableWidth - 28
                Layout.leftMargin: -2
                kind: ActionButton.Link
                size: 26
                font.weight: Font.DemiBold
                onClicked: block.triggered()
            }
        }
    }
}
