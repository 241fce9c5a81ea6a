import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// The application's name and version, the check for updates, and the links to its small print.
ColumnLayout {
    component Line: Label {
        Layout.fillWidth: true
        Layout.leftMargin: 20
        Layout.rightMargin: 20
        horizontalAlignment: Text.AlignHCenter
    }
    component Link: ActionButton {
        Layout.alignment: Qt.AlignHCenter
        kind: ActionButton.Link
        size: 26
        Accessible.role: Accessible.Link
    }

    spacing: 8

    AboutSettingsModel { id: viewModel }

    Item { Layout.fillHeight: true }
    Symbol {
        Layout.alignment: Qt.AlignHCenter
        Layout.bottomMargin: 8
        name: "shield.fill"
        size: 64
        color: Theme.successAccent
    }
    Line { text: localized("app_name"); style: Label.Title; font.weight: Font.Bold }
    Line { text: viewModel.versionText; color: Theme.secondaryText }
    ActionButton {
        Layout.alignment: Qt.AlignHCenter
        Layout.topMargin: 8
        Layout.bottomMargin: 12
        text: localized("check_updates")
        busy: !viewModel.canCheckForUpdates
        onClicked: viewModel.checkForUpdates()
    }
    Link { text: localized("privacy_policy"); onClicked: viewModel.openPrivacyPolicy() }
    Link { text: localized("terms_of_service"); onClicked: viewModel.openTermsOfService() }
    Link { text: localized("support"); onClicked: viewModel.openSupport() }
    Item { Layout.fillHeight: true }
    Line {
        Layout.bottomMargin: 16
        text: localized("all_rights_reserved")
        style: Label.Caption2
        color: Theme.secondaryText
    }
}
