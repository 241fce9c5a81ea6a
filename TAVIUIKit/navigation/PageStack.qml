import QtQuick
import QtQuick.Templates as T
import TAVIUIKit

/// Pages on top of each other. `path` alone, a list of names kept in C++, says which are open above the first
/// page; pages that stay open keep their state. The keyboard goes along, to the page's first control unless a FocusScope
/// says where it begins. Escape on an open page asks for the way `back`.
///
///     PageStack {
///         path: viewModel.path
///         onBack: viewModel.back()
///         pages: ({ settings: settingsPage, sites: sitesPage })
///         first: mainPage
///     }
T.StackView {
    id: stack

    property var path: []
    property var pages
    property Component first
    property var open: []
    /// For each page below the top one, what had the keyboard when it was left.
    property var focusMarks: []

    signal back()

    function follow() {
        let common = 0
        while (common < open.length && common < path.length && open[common] === path[common])
            ++common
        const added = path.slice(common).map(name => pages[name])
        const shown = open
        open = path.slice()
        if (common < shown.length && added.length === 0) {
            pop(get(common))
            Keyboard.restore(focusMarks[common])
        } else if (common < shown.length) {
            replace(get(common + 1), added)
        } else if (added.length > 0) {
            focusMarks[common] = Keyboard.mark(stack)
            const reason = Window.activeFocusItem?.focusReason ?? Qt.OtherFocusReason
            push(added)
            const control = currentItem.nextItemInFocusChain()
            if (activeFocus && !Keyboard.isWithin(Window.activeFocusItem, currentItem) && Keyboard.isWithin(control, currentItem))
                control.forceActiveFocus(reason)
        }
    }

    initialItem: first
    clip: true
    // Or a screen reader would speak of a layered pane.
    Accessible.ignored: true
    Keys.onEscapePressed: event => {
        event.accepted = path.length > 0
        if (event.accepted)
            back()
    }
    onPathChanged: if (depth) follow()
    Component.onCompleted: follow()

    component Slide: Transition {
        id: slide
        property int from: 0
        property int to: 0
        readonly property real step: stack.mirrored ? -stack.width : stack.width
        NumberAnimation {
            property: "x"
            from: slide.from * slide.step
            to: slide.to * slide.step
            duration: 280
            easing.type: Easing.OutCubic
        }
    }
    pushEnter: Slide { from: 1 }
    pushExit: Slide { to: -1 }
    popEnter: Slide { from: -1 }
    popExit: Slide { to: 1 }
    replaceEnter: Slide { from: 1 }
    replaceExit: Slide { to: -1 }
}
