import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// The tabs of a window, each { id, title, symbol }. Where their titles don't fit, only the current tab keeps its
/// own. The arrow keys move on to the next tab.
T.Control {
    id: bar

    property var tabs: []
    property string current

    signal chosen(string id)

    function step(by) {
        const next = tabs[tabs.findIndex(tab => tab.id === current) + by]
        if (next)
            chosen(next.id)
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

            anchors.centerIn: parent
            height: parent.height

            Repeater {
                id: titles
                model: bar.tabs
                Item {
                    id: tab

                    required property var modelData
                    readonly property bool isCurrent: modelData.id === bar.current
                    readonly property bool titled: isCurrent || row.whole <= bar.availableWidth
                    readonly property real wanted: Math.max(52, title.implicitWidth + 16)
                    readonly property color ink: isCurrent ? Theme.linkBlue : Theme.secondaryText

                    width: titled ? wanted : 44
                    height: row.height
                    Accessible.role: Accessible.PageTab
                    Accessible.name: modelData.title
                    Accessible.selected: isCurrent
                    Accessible.onPressAction: bar.chosen(modelData.id)

                    Rectangle {
                        anchors { fill: parent; leftMargin: 1; rightMargin: 1 }
                        radius: 8
                        color: Qt.alpha(Theme.primaryText, tab.isCurrent ? 0.09 : mouse.containsMouse ? 0.05 : 0)
                        FocusRing {
                            control: bar
                            visible: bar.visualFocus && tab.isCurrent
                        }
                    }
                    Symbol {
                        anchors.horizontalCenter: parent.horizontalCenter
                        y: tab.titled ? 7 : (parent.height - height) / 2
                        name: tab.modelData.symbol
                        size: 17
                        color: tab.ink
                    }
                    Label {
                        id: title
                        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 6 }
                        visible: tab.titled
                        text: tab.modelData.title
                        style: Label.Caption
                        color: tab.ink
                        lines: 1
                    }
                    HoverHelp {
                        text: tab.titled ? "" : tab.modelData.title
                        visible: text && mouse.containsMouse
                    }
                    MouseArea {
                        id: mouse
                        anchors.fill: parent
                        hoverEnabled: true
                        onClicked: bar.chosen(tab.modelData.id)
                    }
                }
            }
        }
    }
}
