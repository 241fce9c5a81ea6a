import QtQuick
import QtQuick.Layouts
import TAVIONE
import TAVIUIKit

/// Switches ads and trackers by country, and shows how many were blocked in each.
ProtectionPage {
    route: ProtectionRoute.Countries

    component Heading: Label {
        Layout.minimumWidth: 64
        font.weight: Font.DemiBold
        color: ProtectionPalette.textTertiary
        horizontalAlignment: Text.AlignHCenter
        lines: 1
    }
    component CountrySwitch: ModelSwitch {
        required property Item heading
        Layout.leftMargin: (heading.width - implicitWidth) / 2
        Layout.rightMargin: Layout.leftMargin
        tint: ProtectionPalette.green
    }
    component Legend: RowLayout {
        property alias color: square.color
        property alias text: label.text
        spacing: 6
        Rectangle { id: square; implicitWidth: 12; implicitHeight: 12; radius: 3 }
        Label { id: label; font.weight: Font.DemiBold; color: ProtectionPalette.textSecondary }
    }

    ProtectionCountriesModel { id: viewModel }

    ProtectionSectionTitle { width: parent.width; text: localized("protection_countries_section") }
    ProtectionCard {
        width: parent.width
        bottomPadding: 6
        contentItem: Column {
            RowLayout {
                width: parent.width
                spacing: 12
                Item { Layout.fillWidth: true }
                Heading { id: ads; text: localized("protection_ads") }
                Heading { id: trackers; text: localized("protection_trk") }
            }
            Repeater {
                model: viewModel.countries
                RowLayout {
                    id: country

                    required property protectionCountryRow modelData

                    width: parent?.width ?? 0
                    height: 58
                    spacing: 12

                    Rectangle {
                        implicitWidth: 34
                        implicitHeight: 34
                        radius: 10
                        color: ProtectionPalette.subtleFill
                        Label {
                            anchors.fill: parent
                            text: country.modelData.badge
                            font.weight: Font.Bold
                            color: ProtectionPalette.textSecondary
                            horizontalAlignment: Text.AlignHCenter
                            verticalAlignment: Text.AlignVCenter
                            lines: 1
                        }
                    }
                    ProtectionTexts {
                        text: country.modelData.name
                        detail: country.modelData.detail
                        warns: !country.modelData.blocksAds || !country.modelData.blocksTrackers
                    }
                    CountrySwitch {
                        heading: ads
                        text: localized("protection_country_ads_switch", country.modelData.name)
                        value: country.modelData.blocksAds
                        enabled: viewModel.canChange
                        onEdited: value => viewModel.setAds(country.modelData.code, value)
                    }
                    CountrySwitch {
                        heading: trackers
                        text: localized("protection_country_trk_switch", country.modelData.name)
                        value: country.modelData.blocksTrackers
                        enabled: viewModel.canChange
                        onEdited: value => viewModel.setTrackers(country.modelData.code, value)
                    }
                }
            }
        }
    }
    ProtectionFootnote { width: parent.width; bottomPadding: 10; text: localized("protection_countries_note") }

    ProtectionSectionTitle { width: parent.width; text: localized("protection_by_country") }
    ProtectionCard {
        width: parent.width
        topPadding: 16
        bottomPadding: 16
        contentItem: Column {
            spacing: 12
            ProtectionSegments {
                width: parent.width
                value: viewModel.week
                onEdited: value => viewModel.week = value
            }
            Row {
                width: parent.width
                spacing: 16
                Legend { color: ProtectionPalette.cyan; text: localized("protection_ads") }
                Legend { color: ProtectionPalette.purple; text: localized("protection_trk") }
            }
            Repeater {
                model: viewModel.statistics
                ProtectionCountryBar { width: parent?.width ?? 0 }
            }
        }
    }
    ProtectionFootnote { width: parent.width; text: localized("protection_by_country_note") }
}
