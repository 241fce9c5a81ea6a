import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A line with a word in its middle, between two ways to do a thing.
RowLayout {
    property alias text: label.text

    spacing: 12

    Hairline {}
    Label {
        id: label
        style: Label.Callout
        color: Theme.secondaryText
    }
    Hairline {}
}
