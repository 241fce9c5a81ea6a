import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Covers its window as long as `value` holds something; meanwhile nothing below can be clicked or
/// reached by keyboard. A layer never closes by itself: `dismissed` asks whoever keeps the value to
/// clear it, once for Escape, a click beside the content, or dismiss().
WindowEdge {
    id: root

    property var value
    /// The value shown, still there while the layer fades away.
    property var shown
    /// Whether Escape and a click beside the content dismiss.
    property bool dismissable: true
    property real dimming: 0.55
    /// What is covered: the window, if nothing else is named.
    property Item covered: T.Overlay.overlay
    /// From 0 to 1 while the layer appears.
    readonly property real presence: popup.opacity
    /// Whether a layer of a higher `z` lies over this one.
    readonly property bool isCovered: Array.from(T.Overlay.overlay?.children ?? []).some(other => other.visible && other.z > z)
    default property Component body

    signal dismissed()

    function dismiss() {
        if (value)
            dismissed()
    }

    function follow() {
        popup.visible = !!value && !!Window.window
    }

    onValueChanged: {
        if (value)
            shown = value
        follow()
    }
    onIsCoveredChanged: if (!isCovered && popup.visible && popup.openedCovered) popup.forceActiveFocus()
    // The popup learns of its window only after this item.
    Window.onWindowChanged: Qt.callLater(follow) // qmllint disable type

    T.Popup {
        id: popup

        property var focusBefore
        /// It has opened below another layer, and gets the keyboard only when that has gone.
        property bool openedCovered

        parent: root.covered
        z: root.z
        x: root.inset
        y: root.inset
        width: parent ? parent.width - 2 * root.inset : 0
        height: parent ? parent.height - 2 * root.inset : 0
        modal: true
        dim: false
        focus: !root.isCovered
        closePolicy: T.Popup.NoAutoClose

        onAboutToShow: {
            focusBefore = Keyboard.mark(root)
            openedCovered = root.isCovered
        }
        onActiveFocusChanged: if (activeFocus) openedCovered = false
        onAboutToHide: {
            // Another layer may have taken the keyboard already.
            if (root.Window.activeFocusItem === root.Window.contentItem)
                Keyboard.restore(focusBefore)
        }

        enter: Transition {
            NumberAnimation { property: "opacity"; from: 0; to: 1; duration: 200; easing.type: Easing.OutCubic }
        }
        exit: Transition {
            NumberAnimation { property: "opacity"; to: 0; duration: 140; easing.type: Easing.InCubic }
        }

        contentItem: FocusScope {
            id: scope
            focus: true
            clip: true
            // The content says what it is. With the popup around it a screen reader would hear two dialogs.
            onParentChanged: if (parent) parent.Accessible.ignored = true
            Theme.dark: root.Theme.dark
            LayoutMirroring.enabled: root.LayoutMirroring.enabled
            LayoutMirroring.childrenInherit: true
            Keys.onEscapePressed: if (root.dismissable) root.dismiss()
            Keys.onPressed: event => event.accepted = Keyboard.scroll(scope, event.key)

            Rectangle {
                anchors.fill: parent
                radius: root.radius
                color: Qt.rgba(0, 0, 0, root.dimming)

                MouseArea {
                    anchors.fill: parent
                    hoverEnabled: true
                    onClicked: if (root.dismissable) root.dismiss()
                    onDoubleClicked: {}
                    onWheel: wheel => wheel.accepted = true
                }
            }
            Loader {
                anchors.fill: parent
                focus: true
                active: popup.visible
                sourceComponent: root.body
            }
            // What has been answered takes no second click while it fades away.
            MouseArea { anchors.fill: parent; visible: !root.value; acceptedButtons: Qt.AllButtons }
        }
    }
}
