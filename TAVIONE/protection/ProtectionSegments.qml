import TAVIUIKit

/// Chooses between today and, with `value` true, the last seven days.
Segments {
    options: [
        { text: localized("protection_seg_today"), value: false },
        { text: localized("protection_seg_7d"), value: true }
    ]
    value: false
}
