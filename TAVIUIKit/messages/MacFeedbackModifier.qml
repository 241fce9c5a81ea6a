import TAVIUIKit

/// Shows the application's messages in the window in which it stands.
SystemMessageModifier {
    item: MacFeedbackCenter.current
    onClosed: id => MacFeedbackCenter.close(id)
}
