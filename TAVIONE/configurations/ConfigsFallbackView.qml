import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Stands where the configurations would, when there are none or they could not be loaded, and offers ways out.
ColumnLayout {
    id: view

    /// Empty when the list is merely empty.
    property string errorMessage
    property color accentColor: Theme.successAccent
    property bool showsClearCache: false
    property bool showsContactSupport: false
    readonly property int successes: viewModel.successes
    readonly property bool busy: viewModel.isRepairing || viewModel.isClearingCache

    signal retried()

    spacing: 20
    onSuccessesChanged: retried()

    ConfigsFallbackModel { id: viewModel }

    EmptyState {
        Layout.fillWidth: true
        symbol: view.errorMessage ? "wifi.exclamationmark" : "tray"
        tint: view.errorMessage ? Theme.warningAccent : Theme.tertiaryText
        title: view.errorMessage ? localized("configs_fallback_title") : localized("configs_fallback_empty_title")
        text: view.errorMessage || localized("configs_fallback_empty_body")
    }
    Column {
        Layout.alignment: Qt.AlignHCenter
        Layout.preferredWidth: 340
        spacing: 10

        ActionButton {
            width: parent.width
            enabled: !view.busy
            busy: viewModel.isRepairing
            kind: ActionButton.Prominent
            size: 40
            tint: view.accentColor
            text: busy ? localized("configs_fallback_repairing") : localized("settings_repair_connection")
            symbol: "wrench.and.screwdriver.fill"
            onClicked: viewModel.repair(false)
        }
        ActionButton {
            width: parent.width
            enabled: !view.busy
            text: localized("retry")
            symbol: "arrow.clockwise"
            onClicked: view.retried()
        }
        ActionButton {
            width: parent.width
            visible: view.showsClearCache && viewModel.repairFailed
            enabled: !view.busy
            busy: viewModel.isClearingCache
            kind: ActionButton.Tinted
            tint: Theme.warningAccent
            text: localized("configs_fallback_clear_cache")
            symbol: "trash"
            onClicked: viewModel.repair(true)
        }
        ActionButton {
            width: parent.width
            visible: view.showsContactSupport
            kind: ActionButton.Tinted
            text: localized("configs_fallback_contact_support")
            symbol: "paperplane.fill"
            onClicked: viewModel.showContactSupport = true
        }
        Sheet {
            value: viewModel.showContactSupport
            onDismissed: viewModel.showContactSupport = false
            ContactSupportView {
                telegramURL: viewModel.telegramURL
                websiteHelpURL: viewModel.websiteHelpURL
                onFinished: viewModel.showContactSupport = false
            }
        }
        AlertDialog {
            value: viewModel.resultAlert
            title: shown ?? ""
            actions: AlertAction { text: localized("ok") }
            onDismissed: viewModel.resultAlert = ""
        }
    }
}
