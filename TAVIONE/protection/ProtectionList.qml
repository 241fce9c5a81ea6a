import QtQuick
import TAVIUIKit

/// The content of a protection page with many rows, as wide as that of a ProtectionPage. All else is its `header`.
LazyList {
    id: list

    property real headerHeight: 0

    maximumWidth: 560
    topMargin: 8
    // The toast must not cover the last row.
    bottomMargin: 88

    // A header grows upwards, out of sight.
    Connections {
        target: list.headerItem
        function onHeightChanged() { Qt.callLater(list.keepTop) } // qmllint disable type
    }
    function keepTop() {
        const grown = headerItem.height - headerHeight
        headerHeight = headerItem.height
        if (contentY - grown <= originY - topMargin + 1)
            contentY = originY - topMargin
    }
}
