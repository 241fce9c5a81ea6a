import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 720

    RowLayout {
        spacing: 24
        Spinner {}
        Spinner { size: 28; color: Theme.accentFill }
        StatusDot { tint: Theme.tertiaryText }
        StatusDot {}
        StatusDot { tint: Theme.accentFill; ring: Theme.positiveText }
        StatusDot { size: 12; tint: Theme.warningAccent }
        ProgressLine { value: 0.62; Layout.fillWidth: true }
        ShimmerBar { Layout.fillWidth: true }
    }
    RowLayout {
        spacing: 24
        Card {
            Layout.preferredWidth: 232
            Layout.preferredHeight: 260
            EmptyState {
                anchors.centerIn: parent
                width: parent.width
                symbol: "bell.slash"
                title: "No notifications"
                text: "News about your connection and your account will stand here."
                ActionButton { text: "Refresh"; kind: ActionButton.Tinted; symbol: "arrow.clockwise" }
            }
        }
        Card {
            Layout.preferredWidth: 232
            Layout.preferredHeight: 260
            ColumnLayout {
                anchors.fill: parent
                spacing: 12
                Repeater {
                    model: 3
                    RowLayout {
                        spacing: 12
                        Placeholder { implicitWidth: 36; implicitHeight: 36 }
                        ColumnLayout {
                            spacing: 8
                            Placeholder { implicitWidth: 140 }
                            Placeholder { implicitWidth: 90; implicitHeight: 10 }
                        }
                    }
                }
                Row {
                    Layout.fillWidth: true
                    Layout.preferredHeight: 70
                    spacing: 3
                    Repeater {
                        model: [20, 34, 28, 44, 12, 2, 50, 61, 38, 42, 30, 22, 57, 66, 48]
                        RoundedBar {
                            required property int modelData
                            required property int index
                            anchors.bottom: parent.bottom
                            width: 10
                            height: modelData
                            opacity: index === 14 ? 1 : 0.6
                        }
                    }
                }
            }
        }
        QrImage { implicitWidth: 150; implicitHeight: 150; content: "K4-77-QZ-D7F3-08QK" }
    }
}
