import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The name of a row or card, and a line below it; it takes the room that is left in its RowLayout.
Column {
    id: texts

    property alias text: title.text
    property alias detail: detail.text
    property alias title: title
    property alias detailLines: detail.lines
    /// The second line asks for attention.
    property bool warns: false
    /// The texts of a button, which tells a screen reader itself.
    property bool ofButton: false
    property color detailColor: warns ? ProtectionPalette.orange : ProtectionPalette.textSecondary

    Layout.fillWidth: true
    Layout.preferredWidth: 1
    spacing: 2

    Label {
        id: title
        width: parent.width
        font.pixelSize: 17
        font.weight: Font.DemiBold
        lines: 1
        Accessible.ignored: texts.ofButton
    }
    Label {
        id: detail
        width: parent.width
        visible: text
        font.weight: texts.warns ? Font.DemiBold : Font.Medium
        color: texts.detailColor
        lines: 1
        shrinksTo: lines === 1 ? 0.85 : 1
        Accessible.ignored: texts.ofButton
    }
}
