import QtQuick
import TAVIUIKit

/// The product's name, which reads from the left in every language.
Row {
    id: mark

    property real size: 13

    spacing: 2
    LayoutMirroring.enabled: false
    Accessible.role: Accessible.StaticText
    Accessible.name: "TAVIONE"

    Repeater {
        model: ["TAVI", "∞", "ONE"]
        Label {
            required property string modelData
            required property int index
            text: modelData
            font.pixelSize: mark.size
            font.weight: index === 1 ? Font.Normal : Font.Bold
            color: index === 0 ? Theme.primaryText : Theme.successAccent
            Accessible.ignored: true
        }
    }
}
