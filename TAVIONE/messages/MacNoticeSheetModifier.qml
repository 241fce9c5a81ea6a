import TAVIONE
import TAVIUIKit

/// Shows the screens that the service sends in the window in which it stands. Only their own buttons close them.
BottomSheet {
    value: MacBottomSheetHost.presents
    dismissable: false
    Theme.dark: true

    LifecycleScreenView {}
}
