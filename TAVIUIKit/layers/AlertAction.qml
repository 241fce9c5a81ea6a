import QtQuick

/// A button of an AlertDialog.
QtObject {
    property string text
    property bool destructive: false
    /// Leaves everything as it is.
    property bool cancels: false

    signal triggered()
}
