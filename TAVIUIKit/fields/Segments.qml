import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// A choice of a few, side by side. It shows the model's value; a press, or an arrow key, asks for another.
/// None is marked when no option has the value.
Rectangle {
    id: segments

    /// Each a text with the value that it stands for.
    property var options: []
    property var value
    property string title

    readonly property bool hasMark: Array.from(options).some(option => option.value === value)
    readonly property real widest: {
        let width = 0
        for (let i = 0; i < repeater.count; ++i)
            width = Math.max(width, repeater.itemAt(i)?.implicitWidth ?? 0)
        return width
    }

    signal edited(var value)

    implicitWidth: row.implicitWidth + 4
    implicitHeight: 30
    radius: 9
    color: Theme.trackFill
    Accessible.role: Accessible.Grouping
    Accessible.name: title

    RowLayout {
        id: row
        anchors.fill: parent
        anchors.margins: 2
        spacing: 0

        Repeater {
            id: repeater
            model: segments.options
            Pressable {
                id: segment

                required property var modelData
                required property int index
                readonly property bool marked: modelData.value === segments.value

                function go(by) {
                    const next = repeater.itemAt((index + by + repeater.count) % repeater.count) as Pressable
                    next.forceActiveFocus(Qt.TabFocusReason)
                    next.clicked()
                }

                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.preferredWidth: segments.widest
                text: modelData.text
                implicitWidth: label.implicitWidth + 28
                // Tab reaches the row once; arrow keys go on from there.
                focusPolicy: marked || (index === 0 && !segments.hasMark) ? Qt.StrongFocus : Qt.ClickFocus
                checkable: true
                checked: marked
                Keys.onLeftPressed: go(mirrored ? 1 : -1)
                Keys.onRightPressed: go(mirrored ? -1 : 1)
                onClicked: if (!marked) segments.edited(modelData.value)

                background: Rectangle {
                    radius: 7
                    color: segment.marked ? Theme.chosenFill : segment.hovered ? Theme.hoverFill : "transparent"
                    Shadow { visible: segment.marked; blur: 4; offset: 1; strength: 0.2 }
                    FocusRing { control: segment; anchors.margins: 0; radius: 7 }
                }
                contentItem: Label {
                    id: label
                    text: segment.text
                    lines: 1
                    font.weight: segment.marked ? Font.DemiBold : Font.Medium
                    color: segment.marked ? Theme.primaryText : Theme.secondaryText
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    Accessible.ignored: true
                }
            }
        }
    }
}
