import QtQuick
import QtQuick.Layouts
import TAVIUIKit

RowLayout {
    implicitHeight: 44
    spacing: 12

    Symbol { name: "moon"; size: 15 }
    Label {
        Layout.fillWidth: true
        text: localized("settings_theme")
    }
    TaviThemePicker {}
}
