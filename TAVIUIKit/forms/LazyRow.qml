import QtQuick
import TAVIUIKit

/// The delegate of a LazyList over a RowList: its piece of the section's surface, with the heading above the first.
Item {
    id: row

    required property string section
    required property bool opensSection
    required property bool closesSection
    required property int index
    /// What stands above the first row, when a mere text isn't enough.
    property Component heading: SectionTitle { text: row.section }
    property color color: Theme.groupFill
    property color borderColor: Theme.outline
    property real borderWidth: 1
    property real radius: 11
    /// Above a heading that follows other rows, and below every heading.
    property real sectionGap: 22
    property real titleGap: 7
    /// A remark below the section's last row.
    property string footer
    property bool footerBusy: false
    default property alias content: content.data

    width: (ListView.view as LazyList)?.rowWidth ?? 0
    height: remark.active ? remark.y + remark.height : surface.y + surface.height

    Loader {
        id: title
        y: row.opensSection && row.index > 0 ? row.sectionGap : 0
        width: parent.width
        active: row.opensSection && row.section
        sourceComponent: row.heading
    }
    Item {
        id: surface
        y: title.y + (title.active ? title.height + row.titleGap : 0)
        width: parent.width
        height: content.height
        clip: true

        Rectangle {
            anchors.fill: parent
            anchors.topMargin: row.opensSection ? 0 : -radius
            anchors.bottomMargin: row.closesSection ? 0 : -radius
            radius: row.radius
            color: row.color
            border.width: row.borderWidth
            border.color: row.borderColor
        }
        Hairline {
            x: LayoutMirroring.enabled ? row.borderWidth : 14
            width: parent.width - 14 - row.borderWidth
            visible: !row.opensSection
        }
        Column {
            id: content
            width: parent.width
        }
    }
    Loader {
        id: remark
        y: surface.y + surface.height + 7
        width: parent.width
        active: row.closesSection && row.footer
        sourceComponent: SectionFooter { text: row.footer; busy: row.footerBusy }
    }
}
