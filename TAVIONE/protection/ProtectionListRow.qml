import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// A row of a ProtectionList, on its piece of a card. What is in it stands side by side.
LazyRow {
    id: row

    /// What stands at the other end of its section's title.
    property string trailing
    property real rowHeight: 62
    default property alias parts: parts.data

    color: ProtectionPalette.card
    borderColor: ProtectionPalette.cardBorder
    borderWidth: 2
    radius: 22
    sectionGap: 0
    titleGap: 0
    heading: ProtectionSectionTitle { text: row.section; trailing: row.trailing }
    content: RowLayout {
        id: parts
        x: 16
        width: row.width - 32
        height: row.rowHeight
        spacing: 12
    }
}
