import QtQuick
import TAVIUIKit

/// Rows that belong together, with a heading above and a remark below. Rows may come, go and move at any time.
Column {
    id: section

    property string header
    /// What stands above the rows, when a mere text isn't enough.
    property Component heading: SectionTitle { text: section.header }
    property string footer
    property bool footerBusy: false
    default property alias rows: rows.data

    width: parent?.width ?? 0
    spacing: 7

    Loader {
        width: parent.width
        active: section.header
        visible: active
        sourceComponent: section.heading
    }
    Rectangle {
        width: parent.width
        height: rows.height
        visible: rows.height > 0
        radius: 11
        color: Theme.groupFill
        border.color: Theme.outline

        Column {
            id: rows
            width: parent.width
            move: Transition {
                NumberAnimation { property: "y"; duration: 250; easing.type: Easing.InOutQuad }
                // A row that moves while it fades in would stay half seen.
                NumberAnimation { property: "opacity"; to: 1; duration: 250 }
            }
            add: Transition {
                NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 250 }
            }
        }
    }
    SectionFooter {
        width: parent.width
        visible: text
        text: section.footer
        busy: section.footerBusy
    }
}
