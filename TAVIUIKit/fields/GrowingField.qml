import TAVIUIKit

/// A TextBox for messages: one line at first, and Return sends.
TextBox {
    minimumLines: 1
    lines: 5
    returnAccepts: true
    radius: 18
    color: Theme.inputBackground
    borderColor: Theme.inputBorder
}
