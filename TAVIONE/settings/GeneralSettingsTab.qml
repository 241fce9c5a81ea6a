import QtQuick
import TAVIONE
import TAVIUIKit

/// The general preferences, and the ways to the lesser screens and to help.
GroupedForm {
    id: view

    /// The settingsPage that is open in the sheet.
    property var activeSheet

    component LinkRow: ActionRow {
        property string link
        visible: link
        mark: "arrow.up.right"
        Accessible.role: Accessible.Link
        onClicked: DesktopServices.open(link)
    }

    GeneralSettingsModel { id: viewModel }

    FormSection {
        TaviThemeRow {}
    }
    FormSection {
        header: localized("connection_settings")
        SwitchRow {
            text: localized("auto_connect")
            detail: enabled ? "" : localized("auto_connect_needs_login", localized("start_at_login"))
            enabled: viewModel.canChangeAutoConnect
            value: viewModel.autoConnect
            onEdited: value => viewModel.autoConnect = value
        }
        SwitchRow {
            text: localized("auto_reconnect")
            value: viewModel.autoReconnect
            onEdited: value => viewModel.autoReconnect = value
        }
        SwitchRow {
            text: localized("start_at_login")
            value: viewModel.startAtLogin
            onEdited: value => viewModel.startAtLogin = value
        }
    }
    CabinetLinksSettingsSection {}
    FormSection {
        ActionRow {
            text: localized("welcome_guide")
            symbol: "sparkles"
            onClicked: viewModel.showWelcomeGuide()
        }
    }
    PermissionsSection {}
    SheetRows { pages: viewModel.sheets; onChosen: page => view.activeSheet = page }
    SheetRows { pages: viewModel.tools; onChosen: page => view.activeSheet = page }
    MaintenanceSections { spacing: view.spacing }
    FormSection {
        visible: viewModel.helpLink || viewModel.channelLink
        LinkRow { text: localized("support_connection_help"); symbol: "questionmark.circle"; link: viewModel.helpLink }
        LinkRow { text: localized("support_official_channel"); symbol: "paperplane.fill"; link: viewModel.channelLink }
    }
    FormSection {
        header: localized("vpn_protocol")
        footer: localized("protocol_future_hint")
        FormRow { text: localized("vpn_protocol"); valueText: viewModel.protocolName }
    }

    SettingsSheet {
        value: view.activeSheet
        onDismissed: view.activeSheet = undefined
    }
}
