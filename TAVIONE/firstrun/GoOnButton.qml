import QtQuick
import TAVIUIKit

/// The green button that leads on from a page of the first run.
ActionButton {
    kind: ActionButton.Prominent
    tint: Theme.successAccent
    tintEnd: Theme.dark ? Qt.rgba(0.1, 0.7, 0.4, 1) : tint
    size: 44
}
