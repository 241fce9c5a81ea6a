import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A quiet plate behind part of a dark screen. Without `show` only the content is there.
T.Pane {
    id: plate

    property bool show: true

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    horizontalPadding: show ? 16 : 0
    verticalPadding: show ? 12 : 0
    background: Rectangle {
        Theme.dark: true
        visible: plate.show
        radius: 16
        color: Theme.groupFill
        border.color: Theme.outline
    }
}
