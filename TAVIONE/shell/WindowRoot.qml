import QtQuick
import TAVIUIKit

/// What every window of the application has around its page.
FocusScope {
    id: root

    /// The page's type in this module.
    required property string page
    property var properties: ({})

    focus: true
    LayoutMirroring.enabled: Qt.application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true

    TaviAppBackground { anchors.fill: parent }
    Loader {
        anchors.fill: parent
        focus: true
        Component.onCompleted: setSource(root.page + ".qml", root.properties)
    }
    MacFeedbackModifier {}
}
