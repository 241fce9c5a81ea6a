import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The face of the application, in the panel of the tray icon and in the main window.
Item {
    property bool inPanel: false

    MenuBarPopoverModel { id: viewModel }

    EmptyPage { anchors.fill: parent }

    Hairline { anchors.bottom: footer.top }
    RowLayout {
        id: footer
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom; leftMargin: 16; rightMargin: 16 }
        height: 40
        spacing: 12

        ActionButton {
            text: localized("settings")
            kind: ActionButton.Link
            onClicked: viewModel.openSettings()
        }
        Item { Layout.fillWidth: true }
        ActionButton {
            visible: inPanel
            text: localized("open_main_window")
            kind: ActionButton.Link
            onClicked: viewModel.openMainWindow()
        }
        ActionButton {
            text: localized("quit_button")
            kind: ActionButton.Link
            onClicked: viewModel.quit()
        }
    }
}
