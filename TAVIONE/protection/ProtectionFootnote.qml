import QtQuick
import TAVIONE
import TAVIUIKit

/// A remark below a card.
Label {
    leftPadding: 18
    rightPadding: 18
    topPadding: 8
    font.weight: Font.Medium
    lineHeight: 1.12
    color: ProtectionPalette.textTertiary
}
