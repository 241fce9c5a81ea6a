import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// A row that leads to another page of the protection.
PressableCard {
    id: link

    property string symbol
    property alias detail: texts.detail
    property alias warns: texts.warns
    property bool alerts: false

    implicitHeight: Math.max(60, implicitContentHeight + 16)
    topPadding: 0
    bottomPadding: 0
    color: "transparent"
    borderWidth: 0
    radius: 16
    Accessible.description: detail

    RowLayout {
        spacing: 14
        Item {
            implicitWidth: 34
            implicitHeight: 34
            Symbol { anchors.centerIn: parent; name: link.symbol; size: 18; color: ProtectionPalette.green }
        }
        ProtectionTexts {
            id: texts
            text: link.text
            ofButton: true
            detailLines: 2
            detailColor: ProtectionPalette[link.alerts ? "red" : warns ? "orange" : "textSecondary"]
        }
        Symbol { visible: link.alerts; name: "exclamationmark.circle.fill"; size: 17; color: ProtectionPalette.red }
        Symbol { name: "chevron.right"; color: ProtectionPalette.textTertiary }
    }
}
