import TAVIUIKit

/// A FormRow that can be pressed anywhere.
FormRow {
    pressable: true
    enabled: !busy
}
