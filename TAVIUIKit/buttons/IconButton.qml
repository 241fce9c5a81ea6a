import QtQuick
import TAVIUIKit

/// A button that is a symbol. Its `text` is what assistive technology reads.
Pressable {
    id: button

    property string symbol
    property real size: 15
    property bool destructive: false
    property color color: destructive ? Theme.errorAccent : Theme.tertiaryText
    property var plate
    /// The disc below the symbol; none by default.
    property color fill: "transparent"
    property bool busy: false
    /// Shown while the pointer rests on it.
    property alias help: help.text

    implicitWidth: Math.max(28, Math.round(size * 1.9))
    implicitHeight: implicitWidth
    enabled: !busy
    opacity: enabled || busy ? 1 : 0.45

    contentItem: Item {
        Symbol {
            anchors.centerIn: parent
            visible: !button.busy
            name: button.symbol
            size: button.size
            color: button.color
            plate: button.plate
        }
        Spinner {
            anchors.centerIn: parent
            running: button.busy
            size: button.size
            color: button.color
        }
    }
    background: Rectangle {
        radius: height / 2
        color: button.fill
        Highlight { control: button; radius: height / 2 }
        FocusRing { control: button }
    }
    HoverHelp { id: help }
}
