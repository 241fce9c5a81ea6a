import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The face of the application, in the panel of the tray icon and in the main window.
Item {
    id: view

    property bool inPanel: false
    /// The screens of the service wait meanwhile.
    readonly property bool showsSheet: sheets.showsOne

    MenuBarPopoverModel { id: viewModel; shown: view.Motion.onScreen }

    Column {
        anchors.centerIn: parent
        visible: !viewModel.isSignedIn
        spacing: 12

        Spinner { anchors.horizontalCenter: parent.horizontalCenter; size: 22 }
        Label { text: localized("connection_connecting"); color: Theme.tertiaryText }
    }

    ColumnLayout {
        anchors.fill: parent
        visible: viewModel.isSignedIn
        spacing: 0

        RowLayout {
            Layout.leftMargin: 18
            Layout.rightMargin: 12
            Layout.topMargin: 12
            Layout.bottomMargin: 6
            spacing: 4

            WordMark { size: 15 }
            Item { Layout.fillWidth: true }
            IconButton {
                text: localized("tab_protection")
                help: text
                symbol: "checkmark.shield.fill"
                takesKeyboard: false
                onClicked: viewModel.openProtectionSettings()
            }
            IconButton {
                text: localized("a11y_settings")
                symbol: "gear"
                takesKeyboard: false
                onClicked: viewModel.openSettings()
            }
        }
        ConnectionView {
            Layout.fillWidth: true
            Layout.fillHeight: true
            roomy: !view.inPanel
        }
        Hairline {}
        RowLayout {
            Layout.leftMargin: 10
            Layout.rightMargin: 10
            Layout.topMargin: 6
            Layout.bottomMargin: 6
            spacing: 0

            FooterButton {
                Layout.fillWidth: true
                Layout.maximumWidth: implicitWidth
                text: viewModel.accountLabel
                onClicked: viewModel.openSettings()
            }
            Item { Layout.fillWidth: true; Layout.minimumWidth: 8 }
            FooterButton {
                visible: view.inPanel
                text: localized("open_main_window")
                onClicked: viewModel.openMainWindow()
            }
            Label {
                visible: view.inPanel
                text: "·"
                color: Qt.alpha(Theme.tertiaryText, 0.5)
                Accessible.ignored: true
            }
            FooterButton {
                text: localized("quit_button")
                onClicked: viewModel.quit()
            }
        }
    }

    PopoverSheets { id: sheets; visible: viewModel.isSignedIn }
    RegionChangedOverlay {}
}
