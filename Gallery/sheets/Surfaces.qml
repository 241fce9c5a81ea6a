import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 720

    RowLayout {
        spacing: 20
        Card {
            Layout.preferredWidth: 260
            raised: true
            ColumnLayout {
                anchors.fill: parent
                spacing: 10
                RowLayout {
                    spacing: 12
                    Plate { symbol: "shield.fill"; tint: Theme.successAccent }
                    ColumnLayout {
                        spacing: 2
                        Label { text: "Trackers"; style: Label.Headline }
                        Label { text: "142 blocked today"; style: Label.Subheadline; color: Theme.secondaryText }
                    }
                }
                TaviDivider { Layout.fillWidth: true }
                RowLayout {
                    Badge { text: "New" }
                    Badge { text: "12 ms"; tint: Theme.successAccent }
                    Badge { text: "Blocked"; symbol: "nosign"; tint: Theme.errorAccent }
                }
            }
        }
        Repeater {
            model: [["checkmark.circle.fill", Theme.successAccent], ["exclamationmark.triangle.fill", Theme.warningAccent], ["xmark.circle.fill", Theme.errorAccent], ["info.circle.fill", Theme.accentFill]]
            Plate {
                required property var modelData
                symbol: modelData[0]
                tint: modelData[1]
                round: true
                size: 62
                symbolSize: 28
            }
        }
    }
    RowLayout {
        spacing: 20
        GlowBackground {
            Layout.preferredWidth: 320
            Layout.preferredHeight: 220
            Theme.dark: true
            NeutralPlate {
                anchors.centerIn: parent
                ColumnLayout {
                    FlipText {
                        Layout.preferredWidth: 200
                        text1: "Two texts take turns"
                        text2: "in one place"
                        color1: "white"
                        color2: Theme.successAccent
                        font.pixelSize: 15
                    }
                    SubtitleFlipView {
                        Layout.preferredWidth: 200
                        raw: "one half ⇄ the other"
                    }
                }
            }
        }
        Rectangle {
            Layout.preferredWidth: 320
            Layout.preferredHeight: 220
            color: "#0b0d14"
            MeteorShowerView { anchors.fill: parent }
        }
    }
}
