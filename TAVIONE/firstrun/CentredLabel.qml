import QtQuick
import TAVIUIKit

/// A text in the middle of a column.
Label {
    width: parent.width
    horizontalAlignment: Text.AlignHCenter
}
