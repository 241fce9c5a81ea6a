import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// What a list or page shows when it has nothing: a symbol, a word about it, and perhaps a button.
ColumnLayout {
    id: empty

    property string symbol
    property color tint: Theme.tertiaryText
    property alias title: title.text
    property alias text: text.text
    default property alias actions: actions.data

    spacing: 6

    Plate {
        Layout.alignment: Qt.AlignHCenter
        Layout.bottomMargin: 10
        round: true
        size: 72
        symbol: empty.symbol
        tint: empty.tint
    }
    Label {
        id: title
        Layout.fillWidth: true
        style: Label.Title3
        font.weight: Font.DemiBold
        horizontalAlignment: Text.AlignHCenter
    }
    Label {
        id: text
        Layout.fillWidth: true
        Layout.maximumWidth: 320
        Layout.alignment: Qt.AlignHCenter
        visible: text
        color: Theme.secondaryText
        horizontalAlignment: Text.AlignHCenter
        lineHeight: 1.15
    }
    RowLayout {
        id: actions
        Layout.alignment: Qt.AlignHCenter
        Layout.topMargin: 10
        visible: children.length
        spacing: 8
    }
}
