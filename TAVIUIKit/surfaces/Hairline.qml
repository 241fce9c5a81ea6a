import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A thin line between things: as wide as its parent, or as high when `vertical`.
Rectangle {
    property bool vertical: false

    implicitWidth: 1
    implicitHeight: 1
    width: vertical ? 1 : parent?.width ?? 1
    height: vertical ? parent?.height ?? 1 : 1
    Layout.fillWidth: !vertical
    Layout.fillHeight: vertical
    color: Theme.outline
}
