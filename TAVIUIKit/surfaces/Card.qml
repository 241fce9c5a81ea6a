import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A rounded surface that groups what belongs together. It is as large as its content and the padding.
T.Pane {
    id: card

    property color color: Theme.cardBackground
    property color borderColor: Theme.outline
    property real borderWidth: 1
    property real radius: 14
    /// Lies above what is around it.
    property bool raised: false

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    padding: 16
    background: Rectangle {
        color: card.color
        radius: card.radius
        border.width: card.borderWidth
        border.color: card.borderColor
        Shadow { visible: card.raised; blur: 20; offset: 6 }
    }
}
