import TAVIUIKit

/// The choice of the look, as a row of a form.
FormRow {
    text: localized("settings_theme")
    symbol: "moon"

    TaviThemePicker {}
}
