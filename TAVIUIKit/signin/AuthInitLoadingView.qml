import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A whole page of waiting, under meteors, for the first steps of signing in.
Item {
    id: view

    property string title
    property string message
    property color tint: Theme.accentFill
    /// In seconds, and negative for none: until the button to try again shows, and until the bar is nearly full.
    property real retryDelay: -1
    property real progressDuration: -1

    signal retried()

    Theme.dark: true

    GlowBackground { anchors.fill: parent }
    MeteorShowerView { anchors.fill: parent }
    ColumnLayout {
        anchors.centerIn: parent
        width: Math.min(parent.width - 80, 380)
        spacing: 24

        Spinner { Layout.alignment: Qt.AlignHCenter; size: 36; color: view.tint }
        Label {
            Layout.fillWidth: true
            text: view.title
            style: Label.Title2
            font.weight: Font.DemiBold
            horizontalAlignment: Text.AlignHCenter
        }
        Label { Layout.fillWidth: true; text: view.message; color: Theme.secondaryText; horizontalAlignment: Text.AlignHCenter }
        ShimmerBar { Layout.fillWidth: true; visible: view.progressDuration < 0; tint: view.tint }
        ProgressLine {
            Layout.fillWidth: true
            visible: view.progressDuration >= 0
            tint: view.tint
            NumberAnimation on value { from: 0; to: 0.95; duration: Math.max(0, view.progressDuration) * 1000 }
        }
        ActionButton {
            id: retry
            Layout.alignment: Qt.AlignHCenter
            visible: opacity > 0
            opacity: 0
            symbol: "arrow.clockwise"
            text: localized("retry")
            size: 40
            onClicked: view.retried()
            SequentialAnimation {
                running: view.retryDelay >= 0
                PauseAnimation { duration: Math.max(0, view.retryDelay) * 1000 }
                NumberAnimation { target: retry; property: "opacity"; to: 1; duration: 400; easing.type: Easing.InOutQuad }
            }
        }
    }
}
