import QtQuick
import TAVIONE
import TAVIUIKit

/// The surface of the protection's screens.
Card {
    color: ProtectionPalette.card
    borderColor: ProtectionPalette.cardBorder
    borderWidth: 2
    radius: 22
    leftPadding: 16
    rightPadding: 16
    topPadding: 12
    bottomPadding: 12
}
