import QtQuick
import TAVIUIKit

/// The content of the window that asks a question: what it is about, and the answers from the proposed one on.
Rectangle {
    id: view

    required property var viewModel

    width: 360
    height: content.height + 48
    color: Theme.appBackgroundTop
    LayoutMirroring.enabled: Application.layoutDirection === Qt.RightToLeft
    LayoutMirroring.childrenInherit: true
    // A screen reader reads what has the keyboard when the window opens: all of it, not only the answer. The name holds
    // every text, as readers skip short ones within, and take Chinese for short.
    focus: true
    Accessible.role: Accessible.AlertMessage
    Accessible.name: `${viewModel.title}\n${viewModel.text}`
    Keys.onReturnPressed: event => answers.itemAt(0).pressBy(event)
    Keys.onEnterPressed: event => answers.itemAt(0).pressBy(event)
    Keys.onSpacePressed: event => answers.itemAt(0).pressBy(event)
    Keys.onEscapePressed: viewModel.dismiss()

    Binding { target: view.Window.window; property: "color"; value: view.color }
    Column {
        id: content
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 24 }
        spacing: 10

        Symbol {
            anchors.horizontalCenter: parent.horizontalCenter
            name: "exclamationmark.shield.fill"
            size: 36
            color: Theme.warningAccent
        }
        Label {
            width: parent.width
            text: view.viewModel.title
            style: Label.Title3
            font.weight: Font.DemiBold
            horizontalAlignment: Text.AlignHCenter
        }
        Label {
            width: parent.width
            visible: text
            text: view.viewModel.text
            color: Theme.secondaryText
            horizontalAlignment: Text.AlignHCenter
        }
        Item { width: 1; height: 6 }
        Repeater {
            id: answers
            model: view.viewModel.answers
            ActionButton {
                required property int index
                required property string modelData
                width: parent.width
                size: 36
                text: modelData
                kind: index === 0 ? ActionButton.Prominent : ActionButton.Bordered
                onClicked: view.viewModel.answer(index)
            }
        }
    }
}
