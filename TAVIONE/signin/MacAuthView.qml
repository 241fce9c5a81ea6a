import QtQuick
import TAVIUIKit

/// The doors as this application offers them.
TaviAuthView {
    appName: "TAVIONE"
}
