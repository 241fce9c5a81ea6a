import QtQuick
import TAVIUIKit

/// A setting that is on or off. It shows the model's value; a press asks the model for the other one.
FormRow {
    id: row

    property bool value

    signal edited(bool value)

    ModelSwitch {
        text: row.text
        value: row.value
        onEdited: value => row.edited(value)
    }
}
