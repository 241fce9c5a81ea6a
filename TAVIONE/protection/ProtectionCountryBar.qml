import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// How many ads and trackers of one country were blocked, beside the others.
RowLayout {
    id: row

    required property protectionCountryRow modelData

    height: 34
    spacing: 12

    /// Shows a stretch of the filled bar, so that only the ends of the whole are round.
    component Stretch: Item {
        id: stretch
        property alias color: fill.color
        property real whole
        property real from
        anchors { left: parent.left; leftMargin: from }
        height: parent.height
        clip: true
        Rectangle {
            id: fill
            anchors { left: parent.left; leftMargin: -stretch.from }
            width: stretch.whole
            height: parent.height
            radius: 5
        }
    }

    Label {
        Layout.preferredWidth: 120
        text: row.modelData.name
        font.pixelSize: 17
        font.weight: Font.Medium
        lines: 1
        shrinksTo: 0.8
    }
    Rectangle {
        Layout.fillWidth: true
        implicitHeight: 12
        radius: 5
        color: ProtectionPalette.subtleFill
        Stretch {
            id: ads
            width: Math.round(parent.width * row.modelData.adsShare)
            whole: width + trackers.width
            color: row.modelData.blocksAds ? ProtectionPalette.cyan : ProtectionPalette.textTertiary
        }
        Stretch {
            id: trackers
            from: ads.width
            width: Math.floor(parent.width * row.modelData.trackersShare)
            whole: ads.whole
            color: row.modelData.blocksTrackers ? ProtectionPalette.purple : ProtectionPalette.textTertiary
        }
    }
    // One width for all, or the bars would have different scales.
    Label {
        Layout.preferredWidth: 68
        text: row.modelData.total
        font.pixelSize: 17
        font.weight: Font.ExtraBold
        horizontalAlignment: Text.AlignRight
        lines: 1
        shrinksTo: 0.6
    }
}
