import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Pages in a ring, with dots below. They are turned by hand, by arrow keys and, with an `interval`, by themselves. The
/// `title` of a page is what a screen reader says of it.
///
///     Pager {
///         model: cards.underButton
///         interval: 4500
///         delegate: Item { readonly property string title: modelData.title; width: PathView.view.width }
///     }
T.Control {
    id: pager

    property alias model: pages.model
    property alias delegate: pages.delegate
    property alias index: pages.currentIndex
    property int interval: 0

    function turn(forward) {
        pages.highlightMoveDuration = 300
        forward ? pages.incrementCurrentIndex() : pages.decrementCurrentIndex()
        announcement.say(Accessible.name)
    }

    implicitWidth: 320
    implicitHeight: 120 + dots.height + 8
    focusPolicy: pages.count > 1 ? Qt.TabFocus : Qt.NoFocus
    Accessible.name: pages.currentItem?.title ?? ""
    Keys.onLeftPressed: turn(mirrored)
    Keys.onRightPressed: turn(!mirrored)

    Announcement { id: announcement }
    Timer {
        // Return opens the page that was read.
        running: pager.interval > 0 && pages.count > 1 && Motion.allowed && !pager.activeFocus
        interval: pager.interval
        repeat: true
        onTriggered: {
            pages.highlightMoveDuration = 1300
            pages.incrementCurrentIndex()
        }
    }

    contentItem: Item {
        PathView {
            id: pages

            readonly property real ring: count * width * (pager.mirrored ? -1 : 1)
            /// The current page is going. By itself the view would turn to the next one, or to the last.
            property bool beginsAnew: false

            anchors { left: parent.left; right: parent.right; top: parent.top; bottom: dots.top; bottomMargin: 8 }
            clip: true
            interactive: count > 1
            snapMode: PathView.SnapOneItem
            preferredHighlightBegin: 0.5
            preferredHighlightEnd: 0.5
            path: Path {
                startX: (pages.width - pages.ring) / 2
                startY: pages.height / 2
                PathLine { relativeX: pages.ring; relativeY: 0 }
            }
            onCountChanged: {
                if (beginsAnew || currentIndex >= count)
                    currentIndex = 0
                beginsAnew = false
            }
        }
        Connections {
            target: pager.model instanceof QtObject ? pager.model : null
            function onRowsAboutToBeRemoved(parent, first, last) {
                if (first <= pages.currentIndex && pages.currentIndex <= last)
                    pages.beginsAnew = true
            }
        }
        PageDots {
            id: dots
            anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
            visible: count > 1
            count: pages.count
            value: pages.currentIndex
        }
    }
    background: Item {
        FocusRing {
            anchors { margins: 0; bottomMargin: dots.height + 8 }
            control: pager
            radius: 14
        }
    }
}
