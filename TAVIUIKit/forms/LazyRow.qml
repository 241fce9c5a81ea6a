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
    property real radius: 11
    default property alias content: content.data

    width: (ListView.view as LazyList)?.rowWidth ?? 0
    height: surface.y + surface.height

    Loader {
        id: title
        y: row.opensSection && row.index > 0 ? 22 : 0
        width: parent.width
        active: row.opensSection && row.section
        sourceComponent: row.heading
    }
    Item {
        id: surface
        y: title.y + (title.active ? title.height + 7 : 0)
        width: parent.width
        height: content.height
        clip: true

        Rectangle {
            anchors.fill: parent
            anchors.topMargin: row.opensSection ? 0 : -radius
            anchors.bottomMargin: row.closesSection ? 0 : -radius
            radius: row.radius
            color: row.color
            border.color: row.borderColor
        }
        Hairline {
            x: LayoutMirroring.enabled ? 1 : 14
            width: parent.width - 15
            visible: !row.opensSection
        }
        Column {
            id: content
            width: parent.width
        }
    }
}
