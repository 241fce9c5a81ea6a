import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The top of a page: the way back, the title, and at the end the page's own HeaderButtons and the one that closes it.
Item {
    id: header

    property string title
    property bool canGoBack: false
    property bool closable: false
    /// At both sides; none where the page has margins of its own.
    property real margin: 16
    default property alias controls: controls.data

    signal back()
    signal closed()

    implicitWidth: row.implicitWidth + 32
    implicitHeight: 56

    RowLayout {
        id: row
        anchors { fill: parent; leftMargin: header.margin + (header.canGoBack ? 0 : 4); rightMargin: header.margin }
        spacing: 12

        HeaderButton {
            visible: header.canGoBack
            text: localized("back")
            symbol: "chevron.left"
            onClicked: header.back()
        }
        Label {
            Layout.fillWidth: true
            text: header.title
            style: Label.Title2
            font.weight: Font.Bold
            lines: 1
            shrinksTo: 0.8
            Accessible.role: Accessible.Heading
        }
        Row {
            id: controls
            visible: children.length > 0
            spacing: 8
        }
        HeaderButton {
            visible: header.closable
            text: localized("close")
            symbol: "xmark"
            onClicked: header.closed()
        }
    }
}
