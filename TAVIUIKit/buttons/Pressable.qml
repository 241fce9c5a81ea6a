import QtQuick
import QtQuick.Templates as T

/// What every button is made of: a click, Return, Enter or Space presses it, once. The second click of a double click
/// goes to what the first has put under the pointer, and a key that is held down to what it has brought up: neither
/// presses anything. What is on or off, or chosen or not, is `checkable`, and `checked` follows the model alone.
T.CheckBox {
    /// Without, it only tells something, and its keys belong to what lies around it.
    property bool pressable: true
    /// Whether a click brings the keyboard here.
    property bool takesKeyboard: true

    function pressBy(key) {
        key.accepted = pressable
        if (pressable && !key.isAutoRepeat)
            clicked()
    }

    checkable: false
    nextCheckState: () => checkState
    // Else its texts speak for themselves.
    Accessible.ignored: !pressable
    // By itself Qt answers a screen reader's press with nothing, or turns `checked`.
    Accessible.onPressAction: if (enabled) clicked()
    Accessible.onToggleAction: if (enabled) clicked()
    // By itself a button takes the keyboard at each press, the second of a double click included.
    focusPolicy: pressable ? Qt.TabFocus : Qt.NoFocus
    onClicked: if (takesKeyboard && focusPolicy !== Qt.NoFocus && !activeFocus) forceActiveFocus(Qt.MouseFocusReason)
    // With a handler, the second click is no click.
    onDoubleClicked: {}
    Keys.onReturnPressed: event => pressBy(event)
    Keys.onEnterPressed: event => pressBy(event)
    // By itself a button waits until Space is released, which X11 reports again and again while it is held.
    Keys.onSpacePressed: event => pressBy(event)
}
