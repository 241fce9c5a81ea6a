import QtQuick
import TAVIONE
import TAVIUIKit

/// A page that lies over the main screen of the protection: its header, then the content, which scrolls. What is in
/// it brings its own distances.
FocusScope {
    id: page

    property alias route: header.route
    property alias buttons: header.controls
    default property alias content: area.content

    signal back()

    ScrollArea {
        id: area
        anchors.fill: parent
        topPadding: 8
        spacing: 0
        ProtectionHeader {
            id: header
            width: parent.width
            onBack: page.back()
        }
    }
}
