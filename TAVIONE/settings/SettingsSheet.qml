import QtQuick
import TAVIUIKit

/// Shows the settingsPage that is its `value`. A page that says `finished` closes it.
Sheet {
    id: sheet

    // The legal menu has pages of its own, and with them the header.
    title: shown && shown.value !== "legal" ? shown.text : ""
    minimumWidth: 560
    minimumHeight: 460
    idealWidth: 680
    idealHeight: 600

    Loader {
        id: page

        readonly property real contentY: (item as Flickable)?.contentY ?? 0

        objectName: "sheet"
        focus: true
        source: sheet.shown?.source ?? ""

        Connections {
            target: page.item
            ignoreUnknownSignals: true
            function onFinished() { sheet.dismiss() }
        }
    }
}
