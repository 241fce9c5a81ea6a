import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Bars before a scale, from the left in every language; the last one stands out. `value` is the index of the bar
/// that has a callout, or -1. A click or an arrow key asks for another; a second click or Escape for none.
T.Control {
    id: chart

    /// ChartBars.
    property var bars: []
    /// What the lines of the scale say, from the lowest up.
    property var marks: []
    property int value: -1
    property color tint: Theme.accentFill
    /// Above the last bar while none is chosen, and below it.
    property string lastFigure
    property string lastLabel

    readonly property bool isEmpty: !Array.from(bars).some(bar => bar.part > 0)
    readonly property var chosen: bars[value]
    readonly property real pitch: (width + 3) / Math.max(bars.length, 1)
    readonly property real foot: height - 21
    readonly property real reach: foot - 16

    signal edited(int value)

    function topOf(bar) {
        return foot - (bar?.part > 0 ? Math.max(4, Math.round(Math.min(bar.part, 1) * reach)) : 2)
    }

    implicitWidth: 320
    implicitHeight: 157
    enabled: !isEmpty
    focusPolicy: Qt.StrongFocus
    LayoutMirroring.enabled: false
    LayoutMirroring.childrenInherit: true
    Accessible.description: chosen ? localized("a11y_name_and_value", chosen.detail, chosen.text) : ""
    Keys.onLeftPressed: edited(chosen ? Math.max(value - 1, 0) : bars.length - 1)
    Keys.onRightPressed: edited(chosen ? Math.min(value + 1, bars.length - 1) : bars.length - 1)
    Keys.onEscapePressed: event => chosen ? edited(-1) : event.accepted = false

    Announcement { words: chart.Accessible.description }
    component Figure: Label {
        style: Label.Caption
        font.weight: Font.Bold
        Accessible.ignored: true
    }
    Repeater {
        model: chart.marks
        Item {
            id: mark
            required property string modelData
            required property int index
            y: chart.foot - Math.round(chart.reach * (index + 1) / chart.marks.length)
            Row {
                spacing: 3
                Repeater {
                    model: Math.floor((chart.width + 3) / 6)
                    Rectangle { width: 3; height: 1; color: Theme.fieldOutline }
                }
            }
            Label { y: -14; text: mark.modelData; style: Label.Caption2; color: Theme.tertiaryText; Accessible.ignored: true }
        }
    }
    Hairline { y: chart.foot }
    Repeater {
        model: chart.bars
        MouseArea {
            id: column
            required property var modelData
            required property int index
            readonly property bool isLast: index === chart.bars.length - 1

            x: index * chart.pitch
            width: Math.max(1, chart.pitch - 3)
            height: chart.foot
            onClicked: {
                chart.forceActiveFocus(Qt.MouseFocusReason)
                chart.edited(index === chart.value ? -1 : index)
            }
            onDoubleClicked: {}
            RoundedBar {
                anchors { fill: parent; topMargin: chart.topOf(column.modelData) }
                color: column.modelData.part > 0 ? chart.tint : Theme.outline
                opacity: chart.chosen ? (column.index === chart.value ? 1 : 0.35) : column.isLast ? 1 : 0.75
            }
            Label { y: chart.foot + 7; text: column.modelData.label ?? ""; style: Label.Caption; color: Theme.tertiaryText; Accessible.ignored: true }
        }
    }
    Figure {
        anchors.right: parent.right
        y: chart.topOf(chart.bars[chart.bars.length - 1]) - 15
        visible: !chart.chosen
        text: chart.lastFigure
    }
    Figure {
        anchors.right: parent.right
        y: chart.foot + 7
        text: chart.lastLabel
    }
    Rectangle {
        id: guide
        x: Math.round((chart.value + 0.5) * chart.pitch - 2)
        y: 6
        width: 1
        height: chart.topOf(chart.chosen) - y
        visible: !!chart.chosen
        color: Theme.tertiaryText
    }
    Card {
        x: Math.max(0, Math.min(guide.x - width / 2, chart.width - width))
        y: 8 - height
        visible: guide.visible
        horizontalPadding: 9
        verticalPadding: 5
        radius: 10
        color: Theme.raisedFill
        raised: true
        Column {
            Figure { anchors.horizontalCenter: parent.horizontalCenter; text: chart.chosen?.text ?? ""; style: Label.Body }
            Label {
                anchors.horizontalCenter: parent.horizontalCenter
                text: chart.chosen?.detail ?? ""
                style: Label.Caption
                color: Theme.secondaryText
                Accessible.ignored: true
            }
        }
    }
    background: Item { FocusRing { control: chart; anchors.margins: -6 } }
}
