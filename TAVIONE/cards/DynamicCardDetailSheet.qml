import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// All that one of the service's cards says, and its button.
ScrollArea {
    id: sheet

    required property cardRow card

    signal acted()
    signal closed()

    padding: 24
    spacing: 20

    RowLayout {
        width: parent.width
        spacing: 10

        RemoteImage {
            visible: address
            implicitWidth: 32
            implicitHeight: 32
            radius: 8
            address: sheet.card.imageUrl
        }
        Label {
            Layout.fillWidth: true
            text: sheet.card.title
            style: Label.Title2
            font.weight: Font.Bold
            Accessible.role: Accessible.Heading
        }
        HeaderButton {
            Layout.alignment: Qt.AlignTop
            text: localized("close")
            symbol: "xmark"
            onClicked: sheet.closed()
        }
    }
    Label {
        width: parent.width
        visible: text
        text: sheet.card.body
        color: Qt.alpha(Theme.primaryText, 0.85)
        lineHeight: 1.15
    }
    ActionButton {
        width: parent.width
        visible: symbol
        kind: ActionButton.Prominent
        size: 44
        tint: "#28aeea"
        text: sheet.card.actionText
        symbol: sheet.card.actionSymbol
        onClicked: sheet.acted()
    }
}
