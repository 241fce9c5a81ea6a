import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// A line to type in. It keeps what was typed, as typed: the model hears of it through `edited` and changes it
/// through `value`, but what it makes of a text while it is told leaves the field alone.
///
///     InputField { title: "E-mail"; value: viewModel.email; onEdited: value => viewModel.email = value }
T.TextField {
    id: field

    enum Kind { Text, Address, Password, Code }

    property int kind: InputField.Text
    property string value
    /// What assistive technology calls the field; shown too while it is empty, unless there is a `placeholderText`.
    property string title
    property string symbol
    property bool invalid: false
    /// What remains of a text that is typed or pasted, for fields that take only some characters.
    property var filter: text => kind === InputField.Address ? Keyboard.plainAddress(text) : text

    readonly property bool isCode: kind === InputField.Code
    /// The room before and after the text, in reading direction.
    readonly property real before: symbol ? 36 : 12
    property real after: kind === InputField.Password ? 38 : 12
    property bool telling: false
    property bool revealed: false

    signal edited(string value)

    function tell(value) {
        if (telling)
            return
        telling = true
        edited(value)
        telling = false
    }
    function replaceText(other) {
        const place = activeFocus && length ? cursorPosition : other.length
        telling = true
        text = other
        telling = false
        cursorPosition = Math.min(place, length)
    }

    onValueChanged: if (!telling && Keyboard.writtenIn(field) !== value) replaceText(value)
    onPreeditTextChanged: tell(filter(Keyboard.writtenIn(field))) // qmllint disable type
    // Qt would throw away the word that an input method holds.
    onReadOnlyChanged: if (readOnly && preeditText) replaceText(filter(Keyboard.writtenIn(field)))
    onTextEdited: {
        const kept = filter(text)
        if (kept !== text) {
            const before = filter(text.slice(0, cursorPosition)).length
            text = kept
            cursorPosition = before
        }
        tell(filter(Keyboard.writtenIn(field)))
    }

    implicitWidth: 240
    implicitHeight: isCode ? 52 : 36
    leftPadding: LayoutMirroring.enabled ? after : before
    rightPadding: LayoutMirroring.enabled ? before : after
    verticalAlignment: TextInput.AlignVCenter
    horizontalAlignment: isCode ? TextInput.AlignHCenter : TextInput.AlignLeft
    color: Theme.primaryText
    selectionColor: Theme.accentFill
    selectedTextColor: "white"
    selectByMouse: true
    font.family: isCode ? "JetBrains Mono" : Application.font.family
    font.pixelSize: isCode ? 22 : 14
    font.weight: isCode ? Font.DemiBold : Font.Normal
    font.letterSpacing: isCode ? 4 : 0
    echoMode: kind === InputField.Password && !revealed ? TextInput.Password : TextInput.Normal
    passwordCharacter: "•"
    inputMethodHints: kind === InputField.Text ? Qt.ImhNone
        : kind === InputField.Address ? Qt.ImhEmailCharactersOnly | Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText
        : Qt.ImhSensitiveData | Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText
    Accessible.name: title || placeholderText
    // A held key would send a refused password again and again.
    Keys.onReturnPressed: event => event.accepted = event.isAutoRepeat
    Keys.onEnterPressed: event => event.accepted = event.isAutoRepeat

    background: Rectangle {
        radius: 9
        color: Theme.fieldFill
        border.width: field.activeFocus ? 2 : 1
        border.color: field.invalid ? Theme.errorAccent
            : field.activeFocus ? Theme.accentFill : Theme.fieldOutline
        opacity: field.enabled ? 1 : 0.5
    }
    EditMenu {}
    Label {
        anchors { fill: parent; leftMargin: field.before; rightMargin: field.after }
        visible: !field.text && !field.preeditText
        text: field.placeholderText || field.title
        color: Theme.tertiaryText
        font.pixelSize: field.isCode ? 15 : 14
        horizontalAlignment: field.isCode ? Text.AlignHCenter : Text.AlignLeft
        verticalAlignment: Text.AlignVCenter
        lines: 1
        Accessible.ignored: true
    }
    Symbol {
        anchors { left: parent.left; leftMargin: 11; verticalCenter: parent.verticalCenter }
        visible: name
        name: field.symbol
        size: 14
        color: Theme.tertiaryText
    }
    IconButton {
        anchors { right: parent.right; rightMargin: 5; verticalCenter: parent.verticalCenter }
        visible: field.kind === InputField.Password
        symbol: field.revealed ? "eye.slash" : "eye"
        text: field.revealed ? localized("a11y_hide_password") : localized("a11y_show_password")
        size: 14
        takesKeyboard: false
        onClicked: field.revealed = !field.revealed
    }
}
