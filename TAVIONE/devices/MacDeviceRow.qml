import QtQuick
import TAVIONE
import TAVIUIKit

/// A device of the account, in a FormSection. Any but this one can be `removed`, once the person has confirmed.
FormRow {
    id: row

    property deviceRow device

    signal removed()

    text: device.name
    detail: device.lastSeen
    symbol: device.symbol
    symbolColor: Theme.secondaryText
    busy: device.isRemoving
    badges: Badge {
        visible: row.device.isCurrent
        text: localized("this_device")
        tint: Theme.successAccent
    }

    IconButton {
        visible: !row.device.isCurrent && !row.device.isRemoving
        text: localized("a11y_remove_device")
        help: text
        symbol: "trash"
        size: 14
        destructive: true
        Accessible.description: row.device.name
        onClicked: confirmation.value = true

        AlertDialog {
            id: confirmation
            title: localized("remove_device_confirm")
            text: row.device.name
            onDismissed: value = false
            actions: [
                AlertAction { text: localized("cancel"); cancels: true },
                AlertAction { text: localized("remove"); destructive: true; onTriggered: row.removed() }
            ]
        }
    }
}
