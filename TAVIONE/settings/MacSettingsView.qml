import QtQuick
import TAVIONE
import TAVIUIKit

/// The settings: a bar of tabs, and the page of the chosen one. A page is built when it is first shown, and keeps what
/// was typed or begun in it until the window closes.
FocusScope {
    id: view

    readonly property var tabs: viewModel.tabs

    focus: true

    MacSettingsModel { id: viewModel }

    TabBar {
        id: bar
        objectName: "tabs"
        width: parent.width
        focus: true
        options: view.tabs
        value: viewModel.selectedTab
        onEdited: value => viewModel.selectedTab = value
    }
    Repeater {
        // By their count, so that the pages stay when the language changes.
        model: view.tabs.length
        Loader {
            required property int index
            readonly property bool isCurrent: view.tabs[index].value === viewModel.selectedTab

            function build() {
                if (isCurrent && !item)
                    source = view.tabs[index].source
            }

            objectName: isCurrent ? "page" : ""
            anchors { fill: parent; topMargin: bar.height }
            clip: true
            visible: isCurrent
            onIsCurrentChanged: {
                if (activeFocus)
                    bar.forceActiveFocus()
                build()
            }
            Component.onCompleted: build()
        }
    }
    Hairline { y: bar.height }
}
