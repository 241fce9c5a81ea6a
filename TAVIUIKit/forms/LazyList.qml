import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A list of any length: only what is in sight is built. It scrolls like a ScrollArea; what stands above and below the
/// rows is its `header` and `footer`. With a RowList and LazyRows it looks like a form:
///
///     LazyList {
///         model: viewModel.sites
///         delegate: LazyRow {
///             id: row
///             required property siteRow modelData
///             ActionRow { text: row.modelData.domain }
///         }
///     }
ListView {
    id: list

    property real padding: 20
    property real maximumWidth: 620
    /// The width of the rows; header, footer and other delegates than LazyRow take it themselves.
    readonly property real rowWidth: Math.min(width - 2 * padding, maximumWidth)

    function reveal(item) {
        scroller.reveal(item, Math.max(padding, 8))
    }
    function scrollByKey(key) {
        return scroller.scrollByKey(key)
    }
    /// Gives the keyboard to what stands where its row was. Unless a key had led there, no ring would show that the
    /// next Return presses it: the list gets the keyboard then.
    function moveOn(index, reason) {
        forceLayout()
        const row = itemAtIndex(Math.min(index, count - 1)) ?? list
        const isByKey = reason === Qt.TabFocusReason || reason === Qt.BacktabFocusReason
        ;(isByKey ? row.nextItemInFocusChain() : list).forceActiveFocus(reason)
    }
    function orderRows() {
        Keyboard.orderByPlace(contentItem)
    }

    leftMargin: (width - rowWidth) / 2
    rightMargin: leftMargin
    contentWidth: rowWidth
    contentX: -leftMargin
    topMargin: padding
    bottomMargin: padding
    clip: true
    interactive: false
    // The keyboard needs the next row at once, and none left over from far away.
    cacheBuffer: 0
    displayMarginBeginning: 100
    displayMarginEnd: 100
    currentIndex: -1
    onModelChanged: currentIndex = -1
    Keys.onPressed: event => event.accepted = scrollByKey(event.key)
    T.ScrollBar.vertical: ScrollBar {}

    Connections {
        target: list.model instanceof QtObject ? list.model : null
        function onRowsAboutToBeRemoved(parent, first) {
            const row = list.itemAtIndex(first), focused = Keyboard.focusedIn(list)
            if (row && list.activeFocus && Keyboard.isWithin(focused, row))
                Qt.callLater(list.moveOn, first, focused.focusReason ?? Qt.OtherFocusReason) // qmllint disable type
        }
    }
    // Rows come in any order, and Tab goes by that order.
    Connections {
        target: list.contentItem
        function onChildrenChanged() { Qt.callLater(list.orderRows) } // qmllint disable type
    }
    Scroller { id: scroller; view: list; onFocusEntered: item => { list.reveal(item); list.orderRows() } }
}
