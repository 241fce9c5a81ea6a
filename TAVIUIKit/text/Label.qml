import QtQuick
import TAVIUIKit

/// Every text on a screen. It is shown as it is: nothing in it can name a style, a picture or a link.
Text {
    textFormat: Text.PlainText
    color: Theme.primaryText
    font.pixelSize: 13
}
