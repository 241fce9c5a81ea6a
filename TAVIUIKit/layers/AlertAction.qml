import QtQuick

/// A button of an AlertDialog.
QtObject {
    property string text
    property bool destructive: false
    /// Leaves everything as it is. It comes first, or the habit of one question would confirm the next.
    property bool cancels: false

    signal triggered()
}
