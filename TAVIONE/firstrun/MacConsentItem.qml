import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// One point in a Column: a symbol, and beside it a text that wraps.
RowLayout {
    id: item

    property string symbol
    property string text
    property color tint: Theme.accentFill
    required property real maximumWidth

    anchors.left: parent?.left
    width: Math.min(implicitWidth, maximumWidth)
    spacing: 12

    Symbol {
        Layout.alignment: Qt.AlignTop
        name: item.symbol
        size: 15
        color: item.tint
    }
    Label {
        Layout.fillWidth: true
        text: item.text
        color: Qt.alpha(Theme.primaryText, 0.85)
    }
}
