import TAVIONE
import TAVIUIKit

/// Shows the screens that the service sends in the window in which it stands. Only their own buttons close them.
BottomSheet {
    /// Whether the screen has to wait for another sheet of the window.
    property bool waits: false

    value: MacBottomSheetHost.presents && !waits
    dismissable: false
    Theme.dark: true

    LifecycleScreenView {}
}
