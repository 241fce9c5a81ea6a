import TAVIUIKit

/// The line between the rows of settings and accounts, which shows on light grounds too.
Hairline {
    color: Theme.dark ? Theme.outline : Theme.dividerTint
}
