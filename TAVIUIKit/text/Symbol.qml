import QtQuick
import QtQuick.Window
import TAVIUIKit

/// A symbol by its name, as large as text of `size` beside it. With `plate`, a filled one has two colours: the
/// shape's own, `plate`, and that of the mark cut out of it. Symbols that point to a side are mirrored.
Image {
    property string name
    property real size: 13
    property color color: Theme.primaryText
    property var plate

    function hex(color) {
        const digits = value => Math.round(value * 255).toString(16).padStart(2, "0")
        return [color.a, color.r, color.g, color.b].map(digits).join("")
    }

    width: Math.round(size * 1.2)
    height: width
    source: name ? `image://symbol/${name}?${hex(color)}` + (plate && name.endsWith(".fill") ? "&" + hex(plate) : "") : ""
    sourceSize: Qt.size(width * Screen.devicePixelRatio, width * Screen.devicePixelRatio)
    mirror: LayoutMirroring.enabled && /\b(left|right|forward)\b/.test(name)
    Accessible.ignored: true
}
