import QtQuick
import QtQuick.Layouts
import TAVIUIKit

/// Says at the lower edge of a page what has just been done, and offers to undo it. Whoever holds `value` takes it
/// away after a while.
Item {
    id: toast

    property var value
    /// The value shown, still there while the toast leaves.
    property var shown
    property string title: shown?.title ?? ""
    property string detail: shown?.detail ?? ""
    property color tint: Theme.successAccent

    signal undone()

    anchors { left: parent.left; right: parent.right; bottom: parent.bottom; bottomMargin: 20 }
    height: card.height
    visible: card.opacity > 0
    onValueChanged: if (value) shown = value

    Announcement { words: `${toast.title}\n${toast.detail}` }
    Rectangle {
        id: card

        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(parent.width, 560) - 40
        height: Math.max(58, row.implicitHeight + 20)
        radius: 16
        color: Theme.cardBackground
        border.color: Theme.outline
        opacity: toast.value ? 1 : 0
        enabled: !!toast.value
        transform: Translate { y: (1 - card.opacity) * 24 }
        Behavior on opacity { NumberAnimation { duration: 200; easing.type: Easing.OutCubic } }
        Shadow { blur: 12; offset: 4 }

        RowLayout {
            id: row
            anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
            spacing: 12

            Symbol {
                name: "checkmark.circle.fill"
                size: 20
                color: toast.tint
            }
            ColumnLayout {
                spacing: 1
                Label {
                    Layout.fillWidth: true
                    text: toast.title
                    font.pixelSize: 15
                    font.weight: Font.DemiBold
                    lines: 2
                }
                Label {
                    Layout.fillWidth: true
                    visible: text
                    text: toast.detail
                    font.weight: Font.Medium
                    color: Theme.secondaryText
                    lines: 1
                    elide: Text.ElideMiddle
                }
            }
            ActionButton {
                text: localized("undo")
                kind: ActionButton.Link
                tint: toast.tint
                font.pixelSize: 15
                font.weight: Font.Bold
                onClicked: toast.undone()
            }
        }
    }
}
