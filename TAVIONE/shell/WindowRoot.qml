import QtQuick
import TAVIONE
import TAVIUIKit

/// What every window of the application has around its page.
FocusScope {
    id: root

    required property url page
    property var properties: ({})
    /// What lies over the page when there is need: "feedback", "notices", "version". Each covers those before it.
    property var layers: []

    focus: true
    LayoutMirroring.enabled: Application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true
    Keys.onPressed: event => event.accepted = Keyboard.scroll(root, event.key)

    // The window's own colour shows for a moment while it grows.
    Binding { target: root.Window.window; property: "color"; value: edge.inset ? "transparent" : root.Theme.appBackgroundTop }
    WindowEdge {
        id: edge
        anchors.fill: parent
        anchors.margins: inset

        Shadow { visible: edge.inset > 0; radius: edge.radius; blur: 10; offset: 2; strength: 0.4 }
        TaviAppBackground { anchors.fill: parent; radius: edge.radius }
        Loader {
            id: loader
            anchors.fill: parent
            focus: true
            clip: edge.inset > 0
            Component.onCompleted: setSource(root.page, root.properties)
        }
        Rectangle {
            anchors.fill: parent
            visible: edge.isFrameless
            radius: edge.radius
            color: "transparent"
            border.color: Qt.tint(Theme.appBackgroundTop, Theme.fieldOutline)
        }
    }

    Component { id: feedback; MacFeedbackModifier {} }
    Component { id: notices; MacNoticeSheetModifier { waits: (loader.item as MenuBarPopoverView)?.showsSheet ?? false } }
    Component { id: version; VersionGateOverlay {} }
    Repeater {
        model: root.layers
        Loader {
            required property string modelData
            required property int index
            anchors.fill: edge
            sourceComponent: ({ feedback, notices, version })[modelData]
            onLoaded: item.z = index + 1
        }
    }
}
