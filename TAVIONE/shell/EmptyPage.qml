import QtQuick
import TAVIUIKit

/// Stands where a page is yet to come, and says which.
Item {
    Label {
        anchors.centerIn: parent
        text: Window.window?.title ?? ""
        style: Label.Title2
        color: Theme.tertiaryText
    }
}
