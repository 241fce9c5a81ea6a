import TAVIONE
import TAVIUIKit

/// Chooses between today and the last seven days.
Segments {
    property bool week: false

    options: [
        { text: localized("protection_seg_today"), value: false },
        { text: localized("protection_seg_7d"), value: true }
    ]
    value: week
}
