import QtQuick
import QtQuick.Layouts
import StatusWidget
import TAVIUIKit

/// The main brand's logo, `size` high; the second brand's mark and name; or another's name alone.
RowLayout {
    id: mark

    property real size
    property real taviOpacity: 0.85

    Layout.fillWidth: false
    Layout.fillHeight: false
    spacing: 4

    Drawing {
        Layout.preferredHeight: Math.round(mark.size * (WidgetPalette.isSecondBrand ? 1.5 : 1))
        Layout.preferredWidth: Layout.preferredHeight * implicitWidth / implicitHeight
        visible: WidgetPalette.isSecondBrand || !WidgetPalette.writtenName
        file: WidgetPalette.isSecondBrand ? ":/HalvoMark.svg" : ":/TaviLogo.svg"
        opacity: WidgetPalette.isSecondBrand ? 1 : mark.taviOpacity
    }
    Label {
        visible: text
        text: WidgetPalette.writtenName
        font { pixelSize: Math.round(0.95 * mark.size); weight: Font.Bold }
        opacity: 0.9
        Accessible.ignored: true
    }
}
