import QtQuick
import TAVIUIKit

/// A card in the middle of a window that says one thing; the buttons that follow the text are its content. It is
/// `accepted` by Return while none of them has the keyboard.
FocusScope {
    id: card

    property string symbol
    property color symbolColor: Theme.accentFill
    property string title
    property string text
    property bool closable: false
    default property alias content: area.content

    signal accepted()
    signal closed()

    implicitWidth: 272
    implicitHeight: area.implicitHeight
    height: Math.min(implicitHeight, (parent?.height ?? implicitHeight) - 32)
    focus: true
    Keys.onReturnPressed: event => { if (!event.isAutoRepeat) accepted() }
    Keys.onEnterPressed: event => { if (!event.isAutoRepeat) accepted() }
    Accessible.role: Accessible.AlertMessage
    Accessible.name: `${title}\n${text}`

    Rectangle {
        anchors.fill: parent
        radius: 24
        color: Theme.cardBackground
        border.color: Theme.outline
        Shadow { blur: 32; offset: 18 }
        MouseArea { anchors.fill: parent }
    }
    ScrollArea {
        id: area
        anchors.fill: parent
        padding: 22
        topPadding: 26
        bottomPadding: 20
        spacing: 0

        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 62
            height: 62
            radius: 31
            visible: card.symbol
            color: Qt.alpha(card.symbolColor, 0.14)
            Symbol {
                anchors.centerIn: parent
                name: card.symbol
                size: 25
                color: card.symbolColor
            }
        }
        Label {
            width: parent.width
            topPadding: card.symbol ? 16 : 0
            text: card.title
            font.pixelSize: 19
            font.weight: Font.DemiBold
            horizontalAlignment: Text.AlignHCenter
        }
        Label {
            width: parent.width
            topPadding: 9
            visible: text
            text: card.text
            font.pixelSize: 15
            color: Theme.secondaryText
            horizontalAlignment: Text.AlignHCenter
        }
    }
    IconButton {
        anchors { top: parent.top; right: parent.right; margins: 6 }
        visible: card.closable
        text: localized("close")
        symbol: "xmark.circle.fill"
        size: 22
        color: Qt.alpha(Theme.primaryText, 0.55)
        plate: Qt.alpha(Theme.primaryText, 0.12)
        onClicked: card.closed()
    }
}
