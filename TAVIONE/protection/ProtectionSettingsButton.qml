import TAVIUIKit

/// Opens the settings of the protection.
HeaderButton {
    text: localized("protection_settings")
    symbol: "gearshape"
}
