import QtQuick
import TAVIUIKit

/// Puts `value` on the clipboard, and says so for two seconds.
ActionButton {
    id: button

    property string value
    property string title: localized("copy")
    readonly property bool copied: telling.running

    text: copied ? localized("copied") : title
    symbol: copied ? "checkmark" : "doc.on.doc"
    onClicked: {
        DesktopServices.copy(button.value)
        telling.restart()
        announcement.say(text)
    }

    Announcement { id: announcement }
    Timer { id: telling; interval: 2000 }
}
