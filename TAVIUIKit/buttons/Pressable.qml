import QtQuick
import QtQuick.Templates as T

/// What every button is made of: a click, Return, Enter or Space presses it, once. The second click of a double click
/// goes to what the first has put under the pointer, and a key that is held down to what it has brought up: neither
/// presses anything.
T.AbstractButton {
    /// Without, it only tells something, and its keys belong to what lies around it.
    property bool pressable: true

    function pressBy(key) {
        key.accepted = pressable
        if (pressable && !key.isAutoRepeat)
            clicked()
    }

    focusPolicy: pressable ? Qt.StrongFocus : Qt.NoFocus
    // With a handler, the second click is no click.
    onDoubleClicked: {}
    Keys.onReturnPressed: event => pressBy(event)
    Keys.onEnterPressed: event => pressBy(event)
    // A held Space is released again and again.
    Keys.onReleased: event => event.accepted = event.isAutoRepeat
}
