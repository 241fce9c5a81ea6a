import QtQuick
import TAVIUIKit

/// Scrolls a Flickable that is not `interactive` as a desktop does: by wheel, keys and fingers, while the mouse
/// marks text.
Item {
    id: scroller

    required property Flickable view
    readonly property real start: view.originY - view.topMargin
    readonly property real end: Math.max(start, view.originY + view.contentHeight + view.bottomMargin - view.height)
    readonly property Item focused: Window.activeFocusItem

    signal focusEntered(Item item)

    function scrollTo(y) {
        view.contentY = Math.max(start, Math.min(y, end))
    }
    function reveal(item, margin) {
        const top = item.mapToItem(view.contentItem, 0, 0).y - margin
        const bottom = top + Math.min(item.height + 2 * margin, view.height)
        scrollTo(Math.min(top, Math.max(view.contentY, bottom - view.height)))
    }
    /// From outside, the arrow leads to the first control if that is in sight.
    function enter() {
        const first = view.contentItem.nextItemInFocusChain()
        const place = first.mapToItem(view, 0, 0).y
        if (Keyboard.isWithin(focused, view.contentItem) || !Keyboard.isWithin(first, view) || place < 0 || place > view.height)
            return false
        first.forceActiveFocus(Qt.TabFocusReason)
        return true
    }
    function scrollByKey(key) {
        if (key === Qt.Key_Down && enter())
            return true
        const line = 40, page = view.height - line
        const step = { [Qt.Key_Up]: -line, [Qt.Key_Down]: line, [Qt.Key_PageUp]: -page, [Qt.Key_PageDown]: page,
                       [Qt.Key_Home]: -Infinity, [Qt.Key_End]: Infinity }[key]
        if (step === undefined || end === start)
            return false
        scrollTo(view.contentY + step)
        // A lazy list knows its length better once it is there.
        if (!isFinite(step))
            scrollTo(step)
        return true
    }

    parent: view
    anchors.fill: parent
    z: -1
    onFocusedChanged: if (Keyboard.isWithin(focused, view.contentItem)) focusEntered(focused)

    WheelHandler {
        enabled: scroller.end > scroller.start
        acceptedDevices: PointerDevice.Mouse | PointerDevice.TouchPad
        onWheel: event => scroller.scrollTo(scroller.view.contentY - (event.pixelDelta.y || event.angleDelta.y * 0.6))
    }
    DragHandler {
        property real from
        target: null
        acceptedDevices: PointerDevice.TouchScreen
        xAxis.enabled: false
        onActiveChanged: from = scroller.view.contentY
        onActiveTranslationChanged: if (active) scroller.scrollTo(from - activeTranslation.y)
    }
}
