import QtQuick
import TAVIUIKit

/// Shows where the keyboard is: a line around a control, a little off its edge. The keyboard also goes and returns with
/// the window, and while a button is busy; the ring then stays as it was.
Rectangle {
    id: ring

    /// Anything with a `visualFocus`.
    required property var control
    property int cameBy: Qt.OtherFocusReason

    anchors.fill: parent
    anchors.margins: -3
    radius: ((parent as Rectangle)?.radius ?? 6) + 3
    visible: control.visualFocus
    color: "transparent"
    border.width: 2
    border.color: Theme.accentFill

    Connections {
        target: ring.control
        ignoreUnknownSignals: true
        function onFocusReasonChanged() {
            const reason = ring.control.focusReason
            if (reason === Qt.OtherFocusReason || reason === Qt.ActiveWindowFocusReason)
                ring.control.focusReason = ring.cameBy
            else
                ring.cameBy = reason
        }
    }
}
