import QtQuick
import TAVIONE
import TAVIUIKit

/// The protection's tab of the settings: its main screen, and the pages above that.
FocusScope {
    id: view

    MacProtectionModel { id: viewModel; shown: view.Motion.onScreen }

    PageStack {
        anchors.fill: parent
        focus: true
        path: viewModel.path
        onBack: viewModel.back()
        // In the order of ProtectionRoute.
        pages: [settings, countries, sites, exceptions, safari]
        first: ProtectionContent {
            filterActive: viewModel.filterActive
            onOpened: route => viewModel.open(route)
        }
    }
    ProtectionToastView {
        value: viewModel.toast
        onUndone: viewModel.undo()
    }

    Component {
        id: settings
        ProtectionSettingsContent { onBack: viewModel.back(); onOpened: route => viewModel.open(route) }
    }
    Component {
        id: countries
        ProtectionCountriesContent { onBack: viewModel.back() }
    }
    Component {
        id: sites
        ProtectionSitesContent { onBack: viewModel.back() }
    }
    Component {
        id: exceptions
        ProtectionExceptionsContent { onBack: viewModel.back(); onOpened: route => viewModel.open(route) }
    }
    Component {
        id: safari
        ProtectionSafariContent { onBack: viewModel.back() }
    }
}
