import QtQuick
import TAVIONE
import TAVIUIKit

/// The sheets of panel and main window.
Item {
    readonly property bool showsOne: viewModel.current !== PopoverSheetsModel.None

    PopoverSheetsModel { id: viewModel; shown: Motion.onScreen }

    MacDeviceLimitSheet {
        value: viewModel.current === PopoverSheetsModel.DeviceLimit
        text: viewModel.deviceLimitText
        onDismissed: viewModel.dismiss(PopoverSheetsModel.DeviceLimit)
        onDeviceRemoved: viewModel.noteRemovedDevice()
        onRetried: viewModel.retry()
    }
    ProblemSheet {
        value: viewModel.current === PopoverSheetsModel.PersonalConfig
        kind: ProblemSheet.PersonalConfig
        onDismissed: viewModel.dismiss(PopoverSheetsModel.PersonalConfig)
        onRetried: viewModel.retry()
    }
    ProblemSheet {
        value: viewModel.current === PopoverSheetsModel.Connection
        kind: ProblemSheet.Connection
        onDismissed: viewModel.dismiss(PopoverSheetsModel.Connection)
    }
    ProblemSheet {
        value: viewModel.current === PopoverSheetsModel.NoInternet
        kind: ProblemSheet.NoInternet
        onDismissed: viewModel.dismiss(PopoverSheetsModel.NoInternet)
    }
    Sheet {
        value: viewModel.current === PopoverSheetsModel.Reminder
        minimumWidth: 380
        dismissable: false
        PushReminderView {}
    }
}
