import QtQuick
import TAVIONE
import TAVIUIKit

/// Opens the settings of the protection.
IconButton {
    property real diameter: 32

    implicitWidth: diameter
    text: localized("protection_settings")
    symbol: "gearshape"
    size: 0.4 * diameter
    color: Theme.primaryText
    fill: ProtectionPalette.subtleFill

    Rectangle {
        anchors.fill: parent
        radius: height / 2
        color: "transparent"
        border.color: Qt.alpha(Theme.primaryText, 0.12)
    }
}
