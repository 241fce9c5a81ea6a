import QtQuick
import TAVIUIKit

/// One dot a page, that of the current one in colour.
Row {
    id: dots

    property int count: 0
    /// The current one.
    property int value: 0
    property color tint: Theme.linkBlue
    property real currentSize: 6

    spacing: 6
    Accessible.role: Accessible.Indicator
    Accessible.name: localized("a11y_page", value + 1, count)

    Repeater {
        model: dots.count
        Rectangle {
            required property int index
            anchors.verticalCenter: parent.verticalCenter
            width: index === dots.value ? dots.currentSize : 6
            height: width
            radius: width / 2
            color: index === dots.value ? dots.tint : Qt.alpha(Theme.tertiaryText, 0.4)
            Behavior on width { NumberAnimation { duration: 200 } }
            Behavior on color { ColorAnimation { duration: 200 } }
        }
    }
}
