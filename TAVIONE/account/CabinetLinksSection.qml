import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The tiles that lead to the account on the web and to the messenger's channel. Without any it has no height.
Column {
    id: section

    property real horizontalPadding: 0
    property bool prominent: false
    readonly property bool onScreen: Motion.onScreen

    leftPadding: horizontalPadding
    rightPadding: horizontalPadding
    spacing: 8
    onOnScreenChanged: if (onScreen) CabinetLinksSettings.appear()

    component Tile: PressableCard {
        id: tile
        property string symbol

        width: section.width - 2 * section.horizontalPadding
        height: section.prominent ? 58 : 44
        verticalPadding: 0
        radius: section.prominent ? 22 : 14
        color: Theme.groupFill

        RowLayout {
            spacing: 12
            Symbol { name: tile.symbol; size: section.prominent ? 20 : 16 }
            Label { Layout.fillWidth: true; text: tile.text; font.weight: Font.DemiBold; lines: 1; Accessible.ignored: true }
            Symbol { name: "chevron.right"; size: 11; color: Theme.tertiaryText }
        }
    }

    Tile { visible: CabinetLinksSettings.showsSite; symbol: "person.crop.circle"; text: CabinetLinksSettings.siteTitle; onClicked: CabinetLinksSettings.openSite() }
    Tile { visible: CabinetLinksSettings.showsTelegram; symbol: "paperplane.fill"; text: CabinetLinksSettings.telegramTitle; onClicked: CabinetLinksSettings.openTelegram() }
}
