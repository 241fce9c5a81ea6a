import QtQuick
import TAVIUIKit

/// A page that lies over the main screen of the protection: its header, then the content, which scrolls.
FocusScope {
    id: page

    /// Which of the ProtectionRoute it is.
    required property int route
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
            title: [localized("protection_settings"), localized("protection_countries"), localized("protection_sites"),
                localized("protection_exceptions"), localized("protection_sf_row")][page.route]
            canGoBack: true
            onBack: page.back()
        }
    }
}
