import QtQuick
import TAVIONE
import TAVIUIKit

/// A page that lies over the main screen of the protection: its header, then the content, which scrolls.
FocusScope {
    id: page

    property alias title: header.title
    property alias buttons: header.controls
    default property alias content: area.content

    signal back()

    ScrollArea {
        id: area
        anchors.fill: parent
        PageHeader {
            id: header
            width: parent.width
            margin: 0
            canGoBack: true
            onBack: page.back()
        }
    }
}
