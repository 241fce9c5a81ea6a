import QtQuick
import TAVIUIKit

/// A text with links in it: one of our own as `source`, written [so](https://example.com), or any as `pieces`. Nothing
/// in either is read as markup. Tab goes from link to link, and Return opens the one that it has reached.
TextEdit {
    id: view

    property string source
    /// Records of a `text` and, for a link, a `url`.
    property var pieces: source.split(/(\[[^\]]+\]\(\S+?\))/).map(piece => {
        const link = /^\[([^\]]+)\]\((\S+)\)$/.exec(piece)
        // An address that came as an argument stands between marks of direction.
        return link ? { text: link[1], url: link[2].replace(/[\u2068\u2069]/g, "") } : { text: piece }
    })
    property color linkColor: Theme.readable(Theme.linkBlue, Theme.ground)

    readonly property var links: Array.from(pieces).filter(piece => String(piece.url ?? ""))
    /// The link that has the keyboard. A text that can be marked has it as a whole first: -1.
    property int reached: first
    readonly property int first: selectByMouse ? -1 : 0
    /// The link that the second click of a double click would open again.
    property string justClicked

    function escaped(text) {
        return text.replace(/&/g, "&amp;").replace(/</g, "&lt;")
    }
    function step(event, by) {
        event.accepted = reached + by >= first && reached + by < links.length
        if (!event.accepted)
            return
        reached += by
        announcement.say(Accessible.name)
    }
    function open(link) {
        // The service may have written the text for this person alone.
        DesktopServices.openPrivately(String(links[link]?.url ?? ""))
    }

    text: {
        let link = -1
        const written = Array.from(pieces).map(piece => {
            if (!String(piece.url ?? ""))
                return escaped(piece.text)
            const marked = ++link === reached && activeFocus ? `background-color: ${Qt.alpha(linkColor, 0.25)}` : ""
            return `<a href="${link}" style="color: ${linkColor}; ${marked}">${escaped(piece.text)}</a>`
        })
        return `<span style="white-space: pre-wrap">${written.join("").replace(/\n/g, "<br>")}</span>`
    }
    textFormat: TextEdit.RichText
    readOnly: true
    selectByMouse: false
    wrapMode: TextEdit.Wrap
    color: Theme.secondaryText
    font.pixelSize: 13
    activeFocusOnPress: selectByMouse
    activeFocusOnTab: selectByMouse || links.length > 0
    Accessible.role: links.length ? Accessible.Link : Accessible.StaticText
    Accessible.name: activeFocus && links[reached]?.text || Array.from(pieces).map(piece => piece.text).join("")
    Keys.onTabPressed: event => step(event, 1)
    Keys.onBacktabPressed: event => step(event, -1)
    Keys.onReturnPressed: event => { if (!event.isAutoRepeat) open(reached) }
    Keys.onEnterPressed: event => { if (!event.isAutoRepeat) open(reached) }
    onLinkActivated: link => {
        // A finger that has rested on the link opens the menu alone.
        if (link !== justClicked && !menu.opened)
            open(Number(link))
        justClicked = link
    }
    onActiveFocusChanged: reached = first

    Timer {
        running: view.justClicked
        interval: Application.styleHints.mouseDoubleClickInterval
        onTriggered: view.justClicked = ""
    }
    Announcement { id: announcement }
    EditMenu {
        id: menu
        visible: view.selectByMouse
        cursorShape: undefined
    }
    HoverHandler {
        cursorShape: view.hoveredLink ? Qt.PointingHandCursor : view.selectByMouse ? Qt.IBeamCursor : Qt.ArrowCursor
    }
    FocusRing {
        control: view
        visible: view.activeFocus && !view.selectByMouse
    }
}
