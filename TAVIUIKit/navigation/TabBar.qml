import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// The tabs of a window, `options` of a value, a text and a symbol each. Where their texts don't fit, only the
/// current tab keeps its own, and none of them moves for it. The arrow keys move on to the next tab.
T.Control {
    id: bar

    property var options: []
    property var value

    signal edited(var value)

    function step(by) {
        const next = options[Array.from(options).findIndex(tab => tab.value === value) + by]
        if (next)
            edited(next.value)
    }

    implicitWidth: 620
    implicitHeight: 64
    padding: 8
    focusPolicy: Qt.StrongFocus
    Accessible.role: Accessible.PageTabList
    Keys.onLeftPressed: step(mirrored ? 1 : -1)
    Keys.onRightPressed: step(mirrored ? -1 : 1)

    contentItem: Item {
        Row {
            id: row

            readonly property real whole: {
                let sum = 0
                for (let i = 0; i < titles.count; ++i)
                    sum += titles.itemAt(i)?.wanted ?? 0
                return sum
            }

            readonly property bool fits: whole <= bar.availableWidth

            anchors.centerIn: parent
            height: parent.height

            Repeater {
                id: titles
                model: bar.options
                Item {
                    id: tab

                    required property var modelData
                    readonly property string text: modelData.text
                    readonly property bool isCurrent: modelData.value === bar.value
                    readonly property bool titled: isCurrent || row.fits
                    readonly property real wanted: Math.max(52, title.implicitWidth + 16)
                    readonly property color ink: isCurrent ? Theme.readable(Theme.linkBlue, Theme.ground) : Theme.secondaryText

                    width: row.fits ? wanted : Math.floor(bar.availableWidth / titles.count)
                    height: row.height
                    Accessible.role: Accessible.PageTab
                    Accessible.name: modelData.text
                    Accessible.selected: isCurrent
                    Accessible.onPressAction: bar.edited(modelData.value)

                    Rectangle {
                        anchors { fill: parent; leftMargin: 1; rightMargin: 1; bottomMargin: row.fits ? 0 : 16 }
                        radius: 8
                        color: tab.isCurrent ? Theme.trackFill : mouse.containsMouse ? Theme.hoverFill : "transparent"
                        FocusRing {
                            control: bar
                            visible: bar.visualFocus && tab.isCurrent
                        }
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
                    }
                    HoverHelp {
                        text: tab.titled ? "" : tab.modelData.text
                        visible: text && mouse.containsMouse
                    }
                    MouseArea {
                        id: mouse
                        anchors.fill: parent
                        hoverEnabled: true
                        onClicked: bar.edited(tab.modelData.value)
                        onDoubleClicked: {}
                    }
                }
            }
        }
    }
}
