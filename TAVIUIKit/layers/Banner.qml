import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A notice within a page. With a `mark` it can be pressed; with `closable` it has a cross. A `solid` one lies over
/// other things.
Pressable {
    id: banner

    property string detail
    property string symbol: "exclamationmark.triangle.fill"
    property color tint: Theme.warningAccent
    property string mark
    property bool solid: false
    property bool closable: false
    readonly property color ink: solid ? Theme.inkOn(tint) : Theme.primaryText

    signal closed()

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    leftPadding: 14
    rightPadding: 14
    topPadding: 10
    bottomPadding: 10
    pressable: mark
    Accessible.description: detail

    Announcement { words: `${banner.text}\n${banner.detail}` }
    contentItem: RowLayout {
        spacing: 10
        Symbol {
            name: banner.symbol
            size: 15
            color: banner.solid ? banner.ink : banner.tint
        }
        ColumnLayout {
            spacing: 2
            Label {
                Layout.fillWidth: true
                text: banner.text
                style: Label.Callout
                font.weight: banner.detail ? Font.DemiBold : Font.Medium
                color: banner.ink
            }
            Label {
                Layout.fillWidth: true
                visible: text
                text: banner.detail
                style: Label.Caption
                color: Qt.alpha(banner.ink, banner.solid ? 1 : 0.75)
            }
        }
        Symbol {
            visible: name
            name: banner.mark
            size: 15
            color: banner.solid ? banner.ink : banner.tint
        }
        IconButton {
            visible: banner.closable
            text: localized("close")
            symbol: "xmark"
            size: 11
            color: Qt.alpha(banner.ink, 0.8)
            onClicked: banner.closed()
        }
    }
    background: Rectangle {
        radius: 10
        color: banner.solid ? Theme.readable(banner.tint, banner.ink) : Qt.alpha(banner.tint, banner.hovered && banner.mark ? 0.2 : 0.13)
        FocusRing { control: banner }
    }
}
