import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    width: 860

    RowLayout {
        spacing: 20
        LazyList {
            Layout.preferredWidth: 400
            Layout.preferredHeight: 420
            model: sites
            delegate: LazyRow {
                id: row
                required property string modelData
                ActionRow { text: row.modelData; mark: "chevron.right" }
            }
        }
        Column {
            Layout.fillWidth: true
            Layout.alignment: Qt.AlignTop
            spacing: 12
            ChatBubble { own: true; title: "You"; text: "It connects, and after a minute <b>nothing</b> loads.\nWhat now?" }
            ChatBubble {
                title: "Assistant"
                pieces: [{ text: "Try another location first. The steps stand in " },
                    { text: "our guide", url: "https://example.com/guide" }, { text: "." }]
            }
            ChatBubble { own: true; title: "You"; text: "Thanks" }
            StepRow { width: parent.width; text: "Checking the network"; value: StepState.Done }
            StepRow { width: parent.width; text: "Reaching the service"; detail: "No answer within 10 s"; value: StepState.Failed }
            StepRow { width: parent.width; text: "Finding another way"; value: StepState.Running }
            StepRow { width: parent.width; text: "Signing in" }
        }
    }
    RowLayout {
        Layout.topMargin: 30
        spacing: 40
        Repeater {
            model: [-1, 11]
            BarChart {
                required property int modelData
                Layout.fillWidth: true
                bars: Array.from({ length: 30 }, (_, i) => ({ part: i * 7 % 13 / 14, text: "2.86 GB", detail: `${i + 1} Mar`,
                                                             label: i % 7 === 1 && i < 23 ? `${i + 1} Mar` : "" }))
                marks: ["2 GB", "4 GB"]
                value: modelData
                lastFigure: "2.3"
                lastLabel: "Today"
            }
        }
    }
}
