import QtQuick
import TAVIUIKit

/// A value that the person may change on the spot. While `editing`, a field takes its place; the model decides when
/// that begins and ends.
FormRow {
    id: row

    property bool editable: true
    property bool editing: false
    /// What stands in the field.
    property string edited

    signal editAsked()
    signal typed(string text)
    signal saved()
    signal cancelled()

    valueVisible: value && !editing
    onEditingChanged: if (editing) field.forceActiveFocus()

    InputField {
        id: field
        visible: row.editing
        implicitWidth: Math.min(240, row.width * 0.45)
        implicitHeight: 30
        title: row.text
        value: row.edited
        onEdited: text => row.typed(text)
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
        visible: !row.editing && row.editable
        text: localized("a11y_edit")
        symbol: "pencil"
        color: Theme.secondaryText
        onClicked: row.editAsked()
    }
}
