import QtQuick
import TAVIUIKit

/// A `valueText` that the person may change on the spot. While `editing`, a field with `value` takes its place; the
/// model decides when that begins and ends.
FormRow {
    id: row

    property bool editable: true
    property bool editing: false
    property string value
    property alias kind: field.kind

    signal editAsked()
    signal edited(string value)
    signal saved()
    signal cancelled()

    /// Or the field keeps the keyboard, unseen. Where the row goes with it, the item before gets the keyboard: another
    /// Return may still come, and a form ends with what can't be undone.
    function leaveField() {
        if (!editing && Keyboard.isWithin(Window.activeFocusItem, row))
            visible ? pencil.forceActiveFocus() : nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
    }

    valueVisible: valueText && !editing
    onEditingChanged: editing ? field.forceActiveFocus() : leaveField()
    onVisibleChanged: leaveField()

    InputField {
        id: field
        visible: row.editing
        implicitWidth: Math.min(240, row.width * 0.45)
        implicitHeight: 30
        title: row.text
        value: row.value
        onEdited: value => row.edited(value)
        onAccepted: row.saved()
        Keys.onEscapePressed: row.cancelled()
    }
    IconButton {
        visible: row.editing && !row.busy
        text: localized("save")
        symbol: "checkmark.circle.fill"
        size: 16
        color: Theme.positiveText
        onClicked: row.saved()
    }
    IconButton {
        visible: row.editing && !row.busy
        text: localized("cancel")
        symbol: "xmark.circle.fill"
        size: 16
        onClicked: row.cancelled()
    }
    IconButton {
        id: pencil
        visible: !row.editing && row.editable
        text: localized("a11y_edit")
        symbol: "pencil"
        color: Theme.secondaryText
        onClicked: row.editAsked()
    }
}
