import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The ground of every sheet, as high as what lies on it.
TaviAppBackground {
    default property alias content: content.data

    width: 640
    height: content.implicitHeight + 56
    LayoutMirroring.enabled: Application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true

    ColumnLayout {
        id: content
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 28 }
        spacing: 20
    }
}
