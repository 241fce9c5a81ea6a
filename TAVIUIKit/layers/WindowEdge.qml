import QtQuick

/// Tells where the surface of its window ends: a panel may keep a transparent `inset` for its shadow and round corners.
Item {
    readonly property var window: Window.window
    readonly property bool isFrameless: window?.inset !== undefined
    readonly property real inset: window?.inset ?? 0
    readonly property real radius: inset ? 14 : 0
}
