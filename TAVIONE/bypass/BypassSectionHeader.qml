import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// The heading of a section in the editor of what goes past the tunnel.
RowLayout {
    property alias title: title.text

    spacing: 10

    Rectangle {
        implicitWidth: 4
        implicitHeight: 20
        radius: 2
        color: Theme.dark ? "#67ce67" : "#1f8a3c"
    }
    Label {
        id: title
        Layout.fillWidth: true
        lines: 1
        font.pixelSize: 20
        font.weight: Font.Bold
        Accessible.role: Accessible.Heading
    }
}
