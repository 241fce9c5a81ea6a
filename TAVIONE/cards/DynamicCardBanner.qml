import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The tile of one of the service's cards.
PressableCard {
    id: banner

    required property cardRow card

    implicitHeight: 110
    padding: 14
    text: card.title
    color: Qt.alpha(Theme.cardBackground, 0.6)
    borderColor: Qt.alpha(Theme.accentFill, 0.3)

    ColumnLayout {
        spacing: 8

        RowLayout {
            RemoteImage {
                id: picture
                implicitWidth: 28
                implicitHeight: 28
                radius: 6
                address: banner.card.imageUrl
                Symbol {
                    anchors.centerIn: parent
                    visible: !picture.ready
                    name: "megaphone.fill"
                    size: 18
                    color: Theme.accentFill
                }
            }
            Item { Layout.fillWidth: true }
            Symbol { name: "chevron.right"; size: 11; color: Theme.tertiaryText }
        }
        Label {
            Layout.fillWidth: true
            text: banner.text
            style: Label.Title3
            font.weight: Font.DemiBold
            lines: 2
            Accessible.ignored: true
        }
    }
}
