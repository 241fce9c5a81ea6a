import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A field for messages: it grows with the text up to some lines, then scrolls. Return submits, Shift and
/// Return begin a line.
Rectangle {
    id: field

    property alias text: area.text
    property string title
    property int lines: 5
    readonly property bool typing: area.activeFocus

    signal edited(string text)
    signal submitted()

    implicitWidth: 240
    implicitHeight: Math.min(area.implicitHeight, metrics.lineSpacing * lines + area.topPadding + area.bottomPadding)
    radius: 18
    color: Theme.inputBackground
    border.width: area.activeFocus ? 2 : 1
    border.color: area.activeFocus ? Theme.accentFill : Theme.inputBorder

    FontMetrics {
        id: metrics
        font: area.font
    }
    Flickable {
        anchors.fill: parent
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.TextArea.flickable: T.TextArea {
            id: area
            implicitHeight: contentHeight + topPadding + bottomPadding
            leftPadding: 14
            rightPadding: 14
            topPadding: 9
            bottomPadding: 9
            textFormat: TextEdit.PlainText
            wrapMode: TextEdit.Wrap
            horizontalAlignment: TextEdit.AlignLeft
            color: Theme.primaryText
            selectionColor: Theme.accentFill
            selectedTextColor: "white"
            selectByMouse: true
            font.family: Qt.application.font.family
            font.pixelSize: 14
            Accessible.name: field.title
            Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
            Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            Keys.onReturnPressed: event => submitOrBreak(event)
            Keys.onEnterPressed: event => submitOrBreak(event)

            function submitOrBreak(event) {
                event.accepted = !(event.modifiers & Qt.ShiftModifier)
                if (event.accepted)
                    field.submitted()
            }
            onTextChanged: field.edited(text)

            EditMenu {}
        }
    }
    Label {
        anchors { left: parent.left; leftMargin: 14; verticalCenter: parent.verticalCenter }
        visible: !area.text && !area.preeditText
        text: field.title
        font.pixelSize: 14
        color: Theme.tertiaryText
        Accessible.ignored: true
    }
}
