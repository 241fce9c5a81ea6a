import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A rounded surface that groups what belongs together. It is as large as its content and the padding.
T.Pane {
    property color color: Theme.cardBackground
    property color borderColor: Theme.dark ? "#14ffffff" : "#14282e3c"
    property real borderWidth: 1
    property real radius: 14
    /// Lies above what is around it.
    property bool raised: false

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    padding: 16
    background: Rectangle {
        color: parent.color
        radius: parent.radius
        border.width: parent.borderWidth
        border.color: parent.borderColor
        Shadow { visible: parent.parent.raised; blur: 20; offset: 6 }
    }
}
