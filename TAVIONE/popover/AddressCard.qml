import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The device's own address beside that of the tunnel's exit.
Card {
    id: card

    /// Where the tunnel ends, by name.
    property string location
    readonly property PopoverIPViewModel viewModel: PopoverIPViewModel { shown: card.Motion.onScreen }
    readonly property color exitInk: Theme.readable(Theme.accentCyan, Theme.ground)

    component Line: Label {
        width: parent.width
        visible: text
        style: Label.Caption
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
    }
    component Address: Line {
        style: Label.Headline
        lines: 1
        shrinksTo: 0.8
        elide: Text.ElideMiddle
    }
    component Side: Column {
        Layout.fillWidth: true
        Layout.preferredWidth: 1
        Layout.minimumHeight: 52
        Layout.alignment: Qt.AlignTop
        spacing: 4
    }

    padding: 10
    horizontalPadding: 6
    clip: true
    radius: 10
    color: Theme.groupFill

    Behavior on implicitHeight { enabled: card.Motion.allowed; NumberAnimation { duration: 200; easing.type: Easing.OutCubic } }

    contentItem: RowLayout {
        spacing: 6

        Side {
            Line { text: localized("real_ip") }
            Address { text: card.viewModel.realIP; color: Theme.primaryText }
            Line { text: card.viewModel.realPlace; lines: 1 }
            Line { text: card.viewModel.realIP ? "" : localized("real_ip_unknown_yet"); topPadding: 1 }
        }
        Hairline { vertical: true }
        Side {
            Line { text: localized("vpn_ip") }
            Address {
                text: card.viewModel.vpnIP || (card.viewModel.isConnected ? "---" : "----")
                color: card.viewModel.isConnected ? card.exitInk : Theme.tertiaryText
            }
            Line { text: card.location; lines: 2; font.weight: Font.DemiBold; color: Theme.primaryText }
            Line { text: card.viewModel.vpnPlace; lines: 2; style: Label.Caption2; color: card.exitInk }
        }
    }
}
