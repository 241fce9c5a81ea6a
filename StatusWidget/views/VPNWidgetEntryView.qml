import QtQuick
import StatusWidget
import TAVIUIKit

/// The widget's ground, and on it the layout of one of its sizes.
BlendedPlate {
    property url layout

    radius: 22
    blend: WidgetPalette.background
    Theme.dark: true
    LayoutMirroring.enabled: Application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true
    Accessible.role: Accessible.Pane
    Accessible.description: localized("widget_description")
    onLayoutChanged: content.setSource(layout, { viewModel })

    VPNWidgetModel { id: viewModel }

    Announcement { words: viewModel.statusText }
    Loader {
        id: content
        anchors { fill: parent; margins: 16 }
    }
}
