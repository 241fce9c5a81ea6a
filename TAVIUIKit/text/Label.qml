import QtQuick
import TAVIUIKit

/// Every text on a screen. It is shown as it is: nothing in it can name a style, a picture or a link.
/// It wraps, unless `lines` says how many lines it may take; then it is cut, at its end or, for an address,
/// with `elide: Text.ElideMiddle`. Within a button or chart, which tells a screen reader itself, it is
/// `Accessible.ignored`.
Text {
    enum Style { LargeTitle, Title, Title2, Title3, Headline, Body, Callout, Subheadline, Footnote, Caption, Caption2 }

    property int style: Label.Body
    /// 0: as many as it needs.
    property int lines: 0
    /// Before it is cut, a text may shrink to this part of its size.
    property real shrinksTo: 1
    /// Codes and addresses are easier to read this way.
    property bool monospaced: false

    textFormat: Text.PlainText
    color: Theme.primaryText
    font.family: monospaced ? "JetBrains Mono" : Application.font.family
    font.pixelSize: [26, 22, 17, 15, 13, 13, 12, 12, 11, 11, 10][style]
    font.weight: style === Label.Headline ? Font.DemiBold : style === Label.Caption2 ? Font.Medium : Font.Normal
    horizontalAlignment: Text.AlignLeft
    wrapMode: lines === 1 ? Text.NoWrap : Text.Wrap
    maximumLineCount: lines || 100000
    elide: lines ? Text.ElideRight : Text.ElideNone
    fontSizeMode: shrinksTo === 1 ? Text.FixedSize : lines === 1 ? Text.HorizontalFit : Text.Fit
    minimumPixelSize: Math.ceil(font.pixelSize * shrinksTo)
    Accessible.role: Accessible.StaticText
    Accessible.name: text
}
