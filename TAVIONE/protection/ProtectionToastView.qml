import TAVIONE
import TAVIUIKit

/// Tells of a site that has just been allowed or blocked.
Toast {
    detail: shown?.domain ?? ""
    tint: ProtectionPalette.green
}
