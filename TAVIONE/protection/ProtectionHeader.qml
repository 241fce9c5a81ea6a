import TAVIUIKit

/// The top of a page that lies over the main screen of the protection.
PageHeader {
    /// Which of the ProtectionRoute it is.
    property int route

    margin: 0
    title: [localized("protection_settings"), localized("protection_countries"), localized("protection_sites"),
        localized("protection_exceptions"), localized("protection_sf_row")][route]
    canGoBack: true
}
