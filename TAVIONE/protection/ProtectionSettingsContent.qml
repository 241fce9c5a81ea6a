import QtQuick
import TAVIONE
import TAVIUIKit

/// Leads to the protection's other pages, and explains them.
ProtectionPage {
    id: page

    signal opened(int route)

    route: ProtectionRoute.Settings

    component Words: Label {
        width: parent.width
        font.pixelSize: 15
        font.weight: Font.Medium
        lineHeight: 1.12
        color: ProtectionPalette.textSecondary
    }
    component Topic: Column {
        property alias title: title.text
        property alias text: text.text
        width: parent.width
        Words { id: title; font.weight: Font.Bold; color: Theme.primaryText }
        Words { id: text }
    }

    ProtectionSettingsModel { id: viewModel; shown: page.Motion.onScreen }

    ProtectionCard {
        width: parent.width
        leftPadding: 6
        rightPadding: 6
        topPadding: 6
        bottomPadding: 6
        contentItem: Column {
            ProtectionLink {
                width: parent.width
                symbol: "nosign"
                text: localized("protection_sites")
                detail: viewModel.sites
                onClicked: page.opened(ProtectionRoute.Sites)
            }
            ProtectionLink {
                width: parent.width
                symbol: "checkmark.circle"
                text: localized("protection_exceptions")
                detail: viewModel.exceptions
                onClicked: page.opened(ProtectionRoute.Exceptions)
            }
            ProtectionLink {
                width: parent.width
                symbol: "globe"
                text: localized("protection_countries")
                detail: viewModel.countries
                onClicked: page.opened(ProtectionRoute.Countries)
            }
            ProtectionLink {
                width: parent.width
                visible: detail
                symbol: "safari"
                text: localized("protection_sf_row")
                detail: viewModel.blocker
                warns: !viewModel.blockerIsOn
                alerts: viewModel.blockerFailed
                onClicked: page.opened(ProtectionRoute.Safari)
            }
        }
    }
    Item { width: 1; height: 10 }
    ProtectionSectionTitle { width: parent.width; text: localized("protection_how_title") }
    ProtectionCard {
        width: parent.width
        topPadding: 16
        bottomPadding: 16
        contentItem: Column {
            spacing: 10
            Words { text: localized("protection_how_body") }
            Topic { title: localized("protection_countries"); text: localized("protection_how_countries") }
            Topic { title: localized("protection_exceptions"); text: localized("protection_how_exceptions") }
            Topic { title: localized("protection_sites"); text: localized("protection_how_sites") }
            Words { text: localized("protection_how_sync") }
        }
    }
}
