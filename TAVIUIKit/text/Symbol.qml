import QtQuick
import QtQuick.Window
import TAVIUIKit

/// A symbol by its name, as large as text of `size` beside it. With `plate`, a filled one has two colours: the
/// shape's own, `plate`, and that of the mark cut out of it. Symbols that point to a side are mirrored.
Item {
    id: symbol

    property string name
    property real size: 13
    property color color: Theme.primaryText
    property var plate

    function hex(color) {
        const digits = value => Math.round(value * 255).toString(16).padStart(2, "0")
        return [color.a, color.r, color.g, color.b].map(digits).join("")
    }

    implicitWidth: Math.round(size * 1.2)
    implicitHeight: implicitWidth
    Accessible.ignored: true

    Image {
        // Not by the picture's own size, which depends on the screen.
        anchors.fill: parent
        sourceSize.width: width * Screen.devicePixelRatio
        sourceSize.height: width * Screen.devicePixelRatio
        source: symbol.name ? `image://symbol/${symbol.name}?${symbol.hex(symbol.color)}`
            + (symbol.plate && symbol.name.endsWith(".fill") ? "&" + symbol.hex(symbol.plate) : "") : ""
        mirror: LayoutMirroring.enabled && /\b(left|right|forward)\b/.test(symbol.name)
    }
}
