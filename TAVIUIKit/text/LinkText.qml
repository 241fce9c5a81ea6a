import QtQuick
import TAVIUIKit

/// A text of our own with links in it, written [so](https://example.com). Return opens the first.
Text {
    id: view

    property string source
    readonly property var link: /\[([^\]]+)\]\((\S+?)\)/g

    text: source.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(link, '<a href="$2">$1</a>')
    textFormat: Text.StyledText
    wrapMode: Text.Wrap
    color: Theme.secondaryText
    linkColor: Theme.linkBlue
    font.pixelSize: 13
    activeFocusOnTab: true
    Accessible.role: Accessible.Link
    Accessible.name: source.replace(link, "$1")
    Keys.onReturnPressed: linkActivated(link.exec(source)?.[2] ?? "")
    onLinkActivated: address => Links.open(address)

    HoverHandler {
        cursorShape: view.hoveredLink ? Qt.PointingHandCursor : Qt.ArrowCursor
    }
    FocusRing {
        control: view
        visible: view.activeFocus
    }
}
