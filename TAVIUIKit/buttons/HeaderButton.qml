import TAVIUIKit

/// The round button of a page's header. All have one size.
IconButton {
    implicitWidth: 32
    size: 13
    color: destructive ? Theme.errorAccent : Theme.primaryText
    fill: Theme.trackFill
    help: text
}
