import QtQuick
import TAVIONE

/// The page of the window that asks a guest to link an identity.
AppleSignInPromptView {
    onLinked: Window.window.close()
    onSkipped: Window.window.close()
}
