import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// The tabs of a window, `options` of a value, a text and a symbol each. Where their texts don't fit, only the
/// current tab keeps its own, and none of them moves for it. The arrow keys move on to the next tab.
FocusScope {
    id: bar

    property var options: []
    property var value

    signal edited(var value)

    implicitWidth: 620
    implicitHeight: 64
    Accessible.role: Accessible.PageTabList

    Item {
        id: area
        anchors { fill: parent; margins: 8 }

        Row {
            id: row

            readonly property real whole: {
                let sum = 0
                for (let i = 0; i < titles.count; ++i)
                    sum += titles.itemAt(i)?.wanted ?? 0
                return sum
            }

            readonly property bool fits: whole <= area.width

            anchors.centerIn: parent
            height: parent.height

            Repeater {
                id: titles
                model: bar.options
                T.TabButton {
                    id: tab

                    required property var modelData
                    required property int index
                    readonly property bool isCurrent: modelData.value === bar.value
                    readonly property bool titled: isCurrent || row.fits
                    readonly property real wanted: Math.max(52, title.implicitWidth + 16)
                    readonly property color ink: isCurrent ? Theme.readable(Theme.linkBlue, Theme.ground) : Theme.secondaryText

                    function go(by) {
                        const next = titles.itemAt(index + by) as T.TabButton
                        next?.forceActiveFocus(Qt.TabFocusReason)
                        next?.clicked()
                    }

                    text: modelData.text
                    width: row.fits ? wanted : Math.floor(area.width / titles.count)
                    height: row.height
                    checkable: false
                    focus: isCurrent
                    focusPolicy: isCurrent ? Qt.StrongFocus : Qt.ClickFocus
                    Accessible.selected: isCurrent
                    Accessible.onPressAction: clicked()
                    Keys.onLeftPressed: go(mirrored ? 1 : -1)
                    Keys.onRightPressed: go(mirrored ? -1 : 1)
                    onClicked: bar.edited(modelData.value)
                    onDoubleClicked: {}

                    Rectangle {
                        anchors { fill: parent; leftMargin: 1; rightMargin: 1; bottomMargin: row.fits ? 0 : 16 }
                        radius: 8
                        color: tab.isCurrent ? Theme.trackFill : tab.hovered ? Theme.hoverFill : "transparent"
                        FocusRing { control: tab }
                    }
                    Symbol {
                        anchors.horizontalCenter: parent.horizontalCenter
                        y: 6
                        name: tab.modelData.symbol
                        size: 17
                        color: tab.ink
                    }
                    Label {
                        id: title
                        anchors { bottom: parent.bottom; bottomMargin: row.fits ? 6 : 0 }
                        x: Math.max(-tab.x, Math.min((tab.width - width) / 2, row.width - tab.x - width))
                        visible: tab.titled
                        text: tab.modelData.text
                        style: Label.Caption
                        color: tab.ink
                        lines: 1
                        Accessible.ignored: true
                    }
                    HoverHelp { text: tab.titled ? "" : tab.text }
                }
            }
        }
    }
}
