import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 680

    ColumnLayout {
        spacing: 16

        Repeater {
            model: [26, 32, 44]
            ColumnLayout {
                id: sized
                required property int modelData
                spacing: 8
                Repeater {
                    model: [{}, { symbol: "arrow.clockwise" }, { busy: true }, { enabled: false }]
                    RowLayout {
                        id: row
                        required property var modelData
                        spacing: 12
                        Repeater {
                            model: ["Prominent", "Tinted", "Bordered", "Link"]
                            ActionButton {
                                required property int index
                                required property string modelData
                                text: modelData
                                kind: index
                                size: sized.modelData
                                symbol: row.modelData.symbol ?? ""
                                busy: row.modelData.busy ?? false
                                enabled: row.modelData.enabled ?? !busy
                            }
                        }
                        ActionButton {
                            text: "Capsule"
                            kind: ActionButton.Prominent
                            tint: Theme.successAccent
                            capsule: true
                            size: sized.modelData
                        }
                    }
                }
            }
        }
        ActionButton {
            Layout.fillWidth: true
            text: "The one thing this screen is about"
            kind: ActionButton.Prominent
            size: 48
            tint: Theme.successAccent
            tintEnd: Qt.rgba(0.1, 0.7, 0.4, 1)
        }
        LabelledDivider { text: "or" }
        RowLayout {
            spacing: 12
            ActionButton { text: "Delete"; destructive: true }
            ActionButton { text: "Delete"; destructive: true; kind: ActionButton.Prominent }
            ActionButton { text: "Allowed"; kind: ActionButton.Tinted; tint: Theme.successAccent }
            CopyButton { value: "K4-77-QZ" }
            PressableCard {
                Layout.fillWidth: true
                text: "Blocked sites"
                RowLayout {
                    Label { Layout.fillWidth: true; text: "Blocked sites"; style: Label.Headline }
                    Symbol { name: "chevron.right"; size: 11 }
                }
            }
        }
        RowLayout {
            spacing: 8
            IconButton { text: "Settings"; symbol: "gear" }
            IconButton {
                id: focused
                text: "Help"
                symbol: "questionmark.circle"
                Timer { running: true; interval: 100; onTriggered: focused.forceActiveFocus(Qt.TabFocusReason) }
            }
            IconButton { text: "Close"; symbol: "xmark.circle.fill"; size: 22; color: Qt.alpha(Theme.primaryText, 0.55); plate: Qt.alpha(Theme.primaryText, 0.12) }
            IconButton { text: "Send"; symbol: "paperplane.fill"; color: "white"; fill: Theme.accentFill; size: 16 }
            IconButton { text: "Send"; symbol: "paperplane.fill"; busy: true; color: "white"; fill: Theme.accentFill; size: 16 }
            IconButton { text: "Send"; symbol: "paperplane.fill"; enabled: false; color: "white"; fill: Theme.accentFill; size: 16 }
        }
    }
}
