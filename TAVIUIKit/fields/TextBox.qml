import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Several lines to type in, with `value` and `edited` as in InputField. It grows with the text from `minimumLines` to
/// `lines`, then scrolls.
FocusScope {
    id: field

    property string value
    /// What assistive technology calls the field; shown too while it is empty.
    property string title
    property int minimumLines: 4
    property int lines: 8
    /// Whether Return says `accepted`; with Shift it still begins a line.
    property bool returnAccepts: false
    property real radius: 9
    property color color: Theme.fieldFill
    property color borderColor: Theme.fieldOutline
    readonly property alias text: area.text
    property bool passing: false

    signal edited(string value)
    signal accepted()

    /// Keeps a change from coming back to the side that made it.
    function pass(change) {
        if (passing)
            return
        passing = true
        change()
        passing = false
    }
    function tell() {
        pass(() => edited(Keyboard.writtenIn(area)))
    }
    function showValue() {
        if (value !== Keyboard.writtenIn(area)) pass(() => {
            const place = area.activeFocus && area.length ? area.cursorPosition : value.length
            area.text = value
            area.cursorPosition = Math.min(place, area.length)
        })
    }

    implicitWidth: 240
    implicitHeight: area.topPadding + area.bottomPadding
        + Math.max(metrics.lineSpacing * minimumLines, Math.min(area.contentHeight, metrics.lineSpacing * lines))
    opacity: enabled ? 1 : 0.5
    onValueChanged: showValue()

    FontMetrics {
        id: metrics
        font: area.font
    }
    Rectangle {
        anchors.fill: parent
        radius: field.radius
        color: field.color
        border.width: area.activeFocus ? 2 : 1
        border.color: area.activeFocus ? Theme.accentFill : field.borderColor
    }
    Flickable {
        id: view
        anchors.fill: parent
        clip: true
        interactive: false
        contentHeight: area.height
        T.ScrollBar.vertical: ScrollBar {}
        // As the view's own `TextArea.flickable` an empty area that runs from the right would draw no cursor.
        T.TextArea {
            id: area

            function acceptOrBreak(event) {
                event.accepted = field.returnAccepts && !(event.modifiers & Qt.ShiftModifier)
                if (event.accepted)
                    field.accepted()
            }

            width: view.width
            height: Math.max(view.height, contentHeight + topPadding + bottomPadding)
            leftPadding: 12
            rightPadding: 12
            topPadding: 9
            bottomPadding: 9
            focus: true
            textFormat: TextEdit.PlainText
            wrapMode: TextEdit.Wrap
            // While it is empty it runs as the session's language does, and would begin at the other end.
            horizontalAlignment: !length && !preeditText && InputMethod.inputDirection === Qt.RightToLeft
                ? TextEdit.AlignRight : TextEdit.AlignLeft
            color: Theme.primaryText
            selectionColor: Theme.accentFill
            selectedTextColor: "white"
            selectByMouse: true
            font.family: Application.font.family
            font.pixelSize: 14
            Accessible.name: field.title
            Keys.onTabPressed: nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
            Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            Keys.onReturnPressed: event => acceptOrBreak(event)
            Keys.onEnterPressed: event => acceptOrBreak(event)
            onCursorRectangleChanged: scroller.scrollTo(Math.min(cursorRectangle.top - topPadding,
                Math.max(view.contentY, cursorRectangle.bottom + bottomPadding - view.height)))
            onTextChanged: field.tell()
            onPreeditTextChanged: field.tell()
            Component.onCompleted: cursorPosition = length

            EditMenu {}
        }
        Scroller { id: scroller; view: view }
    }
    Label {
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 12; topMargin: 9 }
        visible: !area.text && !area.preeditText
        text: field.title
        font.pixelSize: 14
        lines: field.minimumLines
        color: Theme.tertiaryText
        Accessible.ignored: true
    }
}
