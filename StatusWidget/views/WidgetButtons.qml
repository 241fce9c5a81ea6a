import QtQuick
import QtQuick.Layouts
import StatusWidget
import TAVIUIKit

/// The switch of the tunnel, and beside it the button that looks the address up again.
RowLayout {
    id: row

    required property VPNWidgetModel viewModel

    Layout.fillHeight: false

    Pressable {
        id: toggle

        Layout.fillWidth: true
        implicitHeight: 32
        text: row.viewModel.buttonText
        onClicked: row.viewModel.press()

        contentItem: Item {
            RowLayout {
                anchors.centerIn: parent
                spacing: 6
                Symbol { name: row.viewModel.buttonSymbol; size: 12; color: WidgetPalette.buttonInk }
                Label {
                    Layout.maximumWidth: toggle.width - 44
                    text: toggle.text
                    style: Label.Callout
                    font.weight: Font.DemiBold
                    color: WidgetPalette.buttonInk
                    lines: 1
                    shrinksTo: 0.7
                    Accessible.ignored: true
                }
            }
        }
        background: BlendedPlate {
            radius: height / 2
            blend: row.viewModel.isActive ? WidgetPalette.activeButton : WidgetPalette.idleButton
            Highlight { control: toggle; radius: height / 2 }
            FocusRing { control: toggle }
        }
    }
    IconButton {
        visible: row.viewModel.canLookUp
        implicitWidth: 34
        text: localized("widget_refresh")
        symbol: "arrow.clockwise"
        size: 14
        color: "white"
        fill: WidgetPalette.plate
        busy: row.viewModel.isLookingUp
        onClicked: row.viewModel.refresh()
    }
}
