import QtQuick
import TAVIONE
import TAVIUIKit

/// The settings: a bar of tabs, and the page of the chosen one, which is built each time it is shown.
FocusScope {
    focus: true

    MacSettingsModel { id: viewModel }

    TabBar {
        id: bar
        objectName: "tabs"
        width: parent.width
        focus: true
        options: viewModel.tabs
        value: viewModel.selectedTab
        onEdited: value => viewModel.selectedTab = value
    }
    Loader {
        objectName: "page"
        anchors { fill: parent; topMargin: bar.height }
        clip: true
        source: viewModel.page
    }
    Hairline {
        y: bar.height
        width: parent.width
    }
}
