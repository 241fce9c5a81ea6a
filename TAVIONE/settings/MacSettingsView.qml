import TAVIUIKit

/// The settings, so far only the look of the application.
GroupedForm {
    FormSection {
        FormRow {
            text: localized("settings_theme")
            symbol: "moon"
            TaviThemePicker {}
        }
    }
}
