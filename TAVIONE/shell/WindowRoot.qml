import QtQuick
import TAVIONE
import TAVIUIKit

/// What every window of the application has around its page.
FocusScope {
    id: root

    required property url page
    property var properties: ({})
    /// What lies over the page when there is need: "feedback", "notices". Each covers those before it.
    property var layers: []

    focus: true
    LayoutMirroring.enabled: Application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true
    Keys.onPressed: event => event.accepted = Keyboard.scroll(root, event.key)

    TaviAppBackground { anchors.fill: parent }
    Loader {
        anchors.fill: parent
        focus: true
        Component.onCompleted: setSource(root.page, root.properties)
    }

    Component { id: feedback; MacFeedbackModifier {} }
    Component { id: notices; MacNoticeSheetModifier {} }
    Repeater {
        model: root.layers
        Loader {
            required property string modelData
            required property int index
            sourceComponent: ({ feedback, notices })[modelData]
            onLoaded: item.z = index + 1
        }
    }
}
