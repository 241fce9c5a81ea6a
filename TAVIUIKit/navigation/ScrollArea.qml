import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A column that may be higher than its place. It scrolls by wheel and by keys, and brings into view what the
/// keyboard reaches. `activeFocusOnTab` lets a text without any control be scrolled by keys.
Flickable {
    id: area

    default property alias content: column.data
    property real padding: 20
    property real topPadding: padding
    property real bottomPadding: padding
    property real maximumWidth: 560
    /// Content that is lower than its place stands in the middle.
    property bool centred: false
    property alias spacing: column.spacing

    function scrollTo(y) {
        scroller.scrollTo(y)
    }
    function reveal(item) {
        scroller.reveal(item, padding)
    }
    function scrollByKey(key) {
        return scroller.scrollByKey(key)
    }

    implicitWidth: column.implicitWidth + 2 * padding
    implicitHeight: contentHeight
    contentHeight: column.height + topPadding + bottomPadding
    clip: true
    interactive: false
    Keys.onPressed: event => event.accepted = scrollByKey(event.key)
    T.ScrollBar.vertical: ScrollBar {}

    Scroller { id: scroller; view: area; onFocusEntered: item => area.reveal(item) }
    Column {
        id: column
        x: (area.width - width) / 2
        y: area.topPadding + (area.centred ? Math.round(Math.max(0, area.height - area.contentHeight) / 2) : 0)
        width: Math.min(area.width - 2 * area.padding, area.maximumWidth)
        spacing: 12
    }
}
