import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Shows that there is more, and where one is.
T.ScrollBar {
    id: bar

    implicitWidth: 10
    padding: 2
    minimumSize: 0.08
    visible: size < 0.999

    contentItem: Rectangle {
        radius: width / 2
        color: Theme.primaryText
        opacity: bar.pressed || bar.hovered ? 0.4 : 0.15
    }
}
