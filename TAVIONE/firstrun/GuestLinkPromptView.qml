import QtQuick
import TAVIONE

/// The page of the window that asks a guest to link an identity.
AppleSignInPromptView {
    onLinked: GuestLinkPrompt.close()
    onSkipped: GuestLinkPrompt.skip()
}
