import TAVIUIKit

/// Light or dark. The choice counts at once, in all windows.
Segments {
    title: localized("settings_theme")
    options: [{ text: localized("theme_light"), value: "light" }, { text: localized("theme_dark"), value: "dark" }]
    value: Theme.choice
    onEdited: value => Theme.choice = value
}
