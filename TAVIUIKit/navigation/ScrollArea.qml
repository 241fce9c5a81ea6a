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
    property alias spacing: column.spacing
    readonly property Item focused: Window.activeFocusItem

    function scrollTo(y) {
        contentY = Math.max(0, Math.min(y, contentHeight - height))
    }
    function reveal(item) {
        const top = item.mapToItem(contentItem, 0, 0).y
        if (top < contentY + padding)
            scrollTo(top - padding)
        else if (top + item.height > contentY + height - padding)
            scrollTo(top + item.height + padding - height)
    }

    implicitWidth: column.implicitWidth + 2 * padding
    implicitHeight: contentHeight
    contentHeight: column.height + topPadding + bottomPadding
    boundsBehavior: Flickable.StopAtBounds
    clip: true

    onFocusedChanged: {
        for (let item = focused; item; item = item.parent)
            if (item === column)
                return reveal(focused)
    }
    Keys.onPressed: event => {
        const line = 40, page = height - line
        const step = { [Qt.Key_Up]: -line, [Qt.Key_Down]: line, [Qt.Key_PageUp]: -page, [Qt.Key_PageDown]: page,
                       [Qt.Key_Home]: -contentHeight, [Qt.Key_End]: contentHeight }[event.key]
        event.accepted = step !== undefined
        if (event.accepted)
            scrollTo(contentY + step)
    }

    Column {
        id: column
        x: (area.width - width) / 2
        y: area.topPadding
        width: Math.min(area.width - 2 * area.padding, area.maximumWidth)
        spacing: 12
    }

    T.ScrollBar.vertical: T.ScrollBar {
        id: bar
        implicitWidth: 10
        padding: 2
        minimumSize: 0.08
        contentItem: Rectangle {
            radius: width / 2
            color: Qt.alpha(Theme.primaryText, bar.pressed || bar.hovered ? 0.4 : 0.22)
            opacity: bar.active && bar.size < 1 ? 1 : 0
            Behavior on opacity { NumberAnimation { duration: 250 } }
        }
    }
}
