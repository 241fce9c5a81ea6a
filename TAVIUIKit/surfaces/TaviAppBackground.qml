import QtQuick
import TAVIUIKit

/// The ground of the application's own windows.
Rectangle {
    gradient: Gradient {
        GradientStop { position: 0; color: Theme.appBackgroundTop }
        GradientStop { position: 0.42; color: Theme.appBackgroundTop }
        GradientStop { position: 1; color: Theme.appBackgroundBottom }
    }
}
