import QtQuick
import TAVIONE
import TAVIUIKit

/// The permissions in the general tab. A row is a button only while a press can change something.
FormSection {
    readonly property bool isOnScreen: Motion.onScreen

    header: localized("settings_permissions")
    onIsOnScreenChanged: if (isOnScreen) viewModel.refresh()
    Component.onCompleted: if (isOnScreen) viewModel.refresh()

    PermissionsModel { id: viewModel }

    FormRow {
        text: localized("settings_vpn_permission")
        symbol: "network.badge.shield.half.filled"
        pressable: viewModel.vpn === PermissionsModel.Refused
        valueText: viewModel.vpn === PermissionsModel.Granted ? localized("settings_vpn_permission_granted")
            : pressable ? localized("settings_vpn_permission_not_granted") : ""
        valueColor: pressable ? Theme.errorText : Theme.positiveText
        mark: pressable ? "chevron.right" : ""
        onClicked: viewModel.requestVPNConfiguration()
    }
    FormRow {
        text: localized("settings_notification_permission")
        symbol: "bell.badge"
        valueText: ["", localized("settings_notification_granted"), localized("settings_notification_denied"),
            localized("settings_notification_unavailable")][viewModel.notifications]
        valueColor: [Theme.secondaryText, Theme.positiveText, Theme.errorText, Theme.warningAccent][viewModel.notifications]
        pressable: viewModel.canRequestNotifications
        mark: !pressable ? "" : viewModel.notifications === PermissionsModel.Refused ? "arrow.up.right" : "arrow.clockwise"
        onClicked: viewModel.requestNotificationPermission()
    }
}
