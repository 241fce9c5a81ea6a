import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 720

    RowLayout {
        spacing: 32
        ColumnLayout {
            Layout.fillWidth: false
            Layout.alignment: Qt.AlignTop
            Repeater {
                model: ["LargeTitle", "Title", "Title2", "Title3", "Headline", "Body", "Callout", "Subheadline", "Footnote", "Caption", "Caption2"]
                Label {
                    required property string modelData
                    required property int index
                    text: modelData + " 0123456789"
                    style: index
                }
            }
            Label { text: "203.0.113.24 · D7F3-08QK"; monospaced: true }
            Digits { text: "01:11:17"; style: Label.Title2; weight: Font.DemiBold }
            Digits { text: "23:48:59"; style: Label.Title2; weight: Font.DemiBold }
        }
        ColumnLayout {
            Layout.alignment: Qt.AlignTop
            spacing: 12
            Label {
                Layout.fillWidth: true
                text: "A text <b>as typed</b> that wraps where its column ends and takes as many lines as it needs."
                color: Theme.secondaryText
            }
            Label {
                Layout.fillWidth: true
                lines: 2
                text: "Two lines are all that this one may take, however much more there is to say about it, and then it is cut."
            }
            Label { Layout.fillWidth: true; lines: 1; elide: Text.ElideMiddle; text: "a-rather-long-host-name.subdomain.shop.example.com" }
            Label { Layout.fillWidth: true; lines: 1; shrinksTo: 0.6; style: Label.Title3; text: "Shrinks before anything of it is lost" }
            SelectableLabel { Layout.fillWidth: true; text: "To mark and copy: K4-77-QZ"; monospaced: true }
            Label { Layout.fillWidth: true; text: "Защищённое соединение · 安全连接 · اتصال آمن · सुरक्षित" }
            Row {
                spacing: 8
                Repeater {
                    model: ["de", "NL", "us", "ch", "jp", "br", "🇮🇳"]
                    Flag { required property string modelData; country: modelData; size: 26 }
                }
            }
        }
    }
}
