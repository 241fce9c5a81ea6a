import QtQuick
import TAVIUIKit

/// A column in the middle of its place, which scrolls when that is too low.
ScrollArea {
    centred: true
    padding: 32
    topPadding: 16
    bottomPadding: 16
    maximumWidth: 440
}
