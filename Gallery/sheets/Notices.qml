import QtQuick
import QtQuick.Layouts
import TAVIUIKit

Ground {
    id: sheet
    property bool ready: false
    Component.onCompleted: ready = true
    width: 520

    Column {
        Layout.fillWidth: true
        spacing: 14
        Banner { width: parent.width; text: "System extension is missing"; detail: "Open the settings and allow it."; mark: "arrow.right.circle" }
        Banner { width: parent.width; text: "A notice that takes more than one line because it has to say more than fits into one."; symbol: "info.circle.fill"; tint: Theme.accentFill }
        Banner { width: parent.width; text: "Reconnect for the change to take effect"; symbol: "info.circle.fill"; solid: true; closable: true }
        Banner { width: parent.width; text: "Something went wrong"; tint: Theme.errorAccent; closable: true }
    }
    Item {
        Layout.fillWidth: true
        implicitHeight: 100
        Toast { value: sheet.ready ? { title: "Site allowed", detail: "a-very-long-name-of-a-host-that-is-cut.in-the-middle.example.com" } : null }
    }
}
