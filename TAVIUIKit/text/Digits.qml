import QtQuick
import TAVIUIKit

/// A short text whose digits all take the same width, so that a running clock stands still.
Row {
    id: digits

    property string text
    property int style: Label.Body
    property int weight: Font.Normal
    property color color: Theme.primaryText

    LayoutMirroring.enabled: false
    Accessible.role: Accessible.StaticText
    Accessible.name: text

    Label {
        id: widest
        visible: false
        text: "0"
        style: digits.style
        font.weight: digits.weight
    }
    Repeater {
        // Letters of scripts that are written to the left join and order themselves: those stay together.
        model: /[\u0590-\u08ff]/.test(digits.text) ? [digits.text] : digits.text.match(/\d|\D+/g)
        Label {
            required property string modelData
            width: /^\d$/.test(modelData) ? widest.implicitWidth : implicitWidth
            horizontalAlignment: Text.AlignHCenter
            text: modelData
            style: digits.style
            font.weight: digits.weight
            color: digits.color
            Accessible.ignored: true
        }
    }
}
