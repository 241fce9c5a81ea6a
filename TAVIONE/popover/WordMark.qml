import QtQuick
import TAVIUIKit

/// The product's name, which reads from the left in every language.
Row {
    id: mark

    property real size: 13
    property int signWeight: Font.Normal
    readonly property string name: localized("app_name")

    spacing: 2
    LayoutMirroring.enabled: false
    Accessible.role: Accessible.StaticText
    Accessible.name: name

    Repeater {
        model: mark.name === "TAVIONE" ? ["TAVI", "∞", "ONE"] : [mark.name]
        Label {
            required property string modelData
            required property int index
            text: modelData
            font.pixelSize: mark.size
            font.weight: index === 1 ? mark.signWeight : Font.Bold
            color: index === 0 ? Theme.primaryText : Theme.successAccent
            Accessible.ignored: true
        }
    }
}
