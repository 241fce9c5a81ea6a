import QtQuick
import TAVIONE
import TAVIUIKit

/// Update and repair in the general tab.
Column {
    width: parent?.width ?? 0

    MaintenanceModel { id: viewModel }

    Announcement { words: viewModel.serverUpdateMessage }
    FormSection {
        ActionRow {
            text: localized("update_servers")
            detail: viewModel.serverUpdateMessage
            symbol: "arrow.triangle.2.circlepath"
            busy: viewModel.isUpdatingServers
            onClicked: viewModel.updateServers()
        }
    }
    FormSection {
        header: localized("settings_repair")
        ActionRow {
            text: localized("settings_repair_connection")
            detail: localized("settings_repair_connection_desc")
            symbol: "wrench.and.screwdriver.fill"
            busy: viewModel.isRepairing
            onClicked: viewModel.showRepairConfirm = true
        }
    }

    AlertDialog {
        value: viewModel.showRepairConfirm
        title: localized("settings_repair_confirm_title")
        text: localized("settings_repair_confirm_message")
        onDismissed: viewModel.showRepairConfirm = false
        actions: [
            AlertAction { text: localized("cancel"); cancels: true },
            AlertAction { text: localized("settings_repair_start"); onTriggered: viewModel.runRepair() }
        ]
    }
    AlertDialog {
        value: viewModel.repairAlert
        title: shown ?? ""
        onDismissed: viewModel.repairAlert = ""
        actions: AlertAction { text: localized("ok") }
    }
    ProblemSheet {
        value: viewModel.showRepairProblem
        kind: ProblemSheet.Generic
        onDismissed: viewModel.showRepairProblem = false
    }
}
