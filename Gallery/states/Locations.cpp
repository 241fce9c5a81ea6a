/*
 * Shows the location picker with a full list, while loading, after a failed load and without a
 * network. Locations flow from the service's catalogue through VPNLocationService into the picker,
 * so the catalogue has to be extended before loadLocations() is awaited. Troubles set on the
 * service decide whether a request fails or stays open.
 */
#include "Gallery/SignedIn.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"

namespace {

class Locations : public SignedIn {
protected:
    // Shows the window again at each call and returns it, so tests call it anew for each picture
    // instead of keeping it.
    static QQuickWindow &picker() { return MacWindowManager::shared().show(MacWindowManager::ServerPicker); }
};

} // namespace

TEST_F(Locations, Full)
{
    using Texts = QMap<QString, QString>;
    // Three special rows: a full location whose badge brings its own text, one with a badge but no
    // text for it, and one with a very long name, no flag and a minimum version that makes it
    // unselectable.
    service.catalogue.locations << VPNLocation{.group = "se-sto",
                                               .city = "Stockholm",
                                               .country = "Sweden",
                                               .flag = "🇸🇪",
                                               .continentCode = "EU",
                                               .badges = {{"fast"}},
                                               .badgeTexts = Texts{{"fast", "Fast"}},
                                               .state = "full"}
                                << VPNLocation{.group = "tr-ist",
                                               .city = "Istanbul",
                                               .country = "Türkiye",
                                               .flag = "🇹🇷",
                                               .continentCode = "EU",
                                               .badges = {{"country_blocked"}}}
                                << VPNLocation{.group = "ba-sjj",
                                               .city = "Bosnisch-herzegowinisches Rechenzentrum Sarajevo-Süd",
                                               .country = "Bosnien und Herzegowina",
                                               .continentCode = "EU",
                                               .isSelectable = false,
                                               .minVersion = VPNLocation::MinVersion{.macos = "9.1"},
                                               .unselectableReason = "app_version_too_old"};
    await(VPNLocationService::shared().loadLocations());
    // Follows the load, so the selection names a location the list already has.
    VPNLocationService::shared().recordSelection("de-fra");
    look(picker());
    Hands hands(picker());
    // The row cannot be selected; clicking it brings up the update message with its ok button.
    hands.click(service.catalogue.location("ba-sjj").displayName());
    look(picker(), "Update");
    hands.click(localized("ok"));
    // The message must be gone before the next click, which is meant for a row beneath it.
    ASSERT_TRUE(waitUntil([&] { return !hands.sees(localized("ok")); }));

    // With no answer from now on, the switch to the next location stays under way through both
    // pictures.
    service.troubles = {{.silent = true}};
    hands.click(service.catalogue.location("fi-hel").displayName());
    look(picker(), "Switching");
    speak("ar");
    look(picker(), "RightToLeft");
}

TEST_F(Locations, Loading)
{
    service.troubles = {{.silent = true}};
    // Nothing is loaded beforehand, so the request opened by the picker itself is the one left
    // waiting.
    look(picker());
}

TEST_F(Locations, Failed)
{
    service.troubles = {{.status = 400}};
    await(VPNLocationService::shared().loadLocations());
    look(picker());
}

TEST_F(Locations, Offline)
{
    // A default NetworkPath takes the network away, and the failing service keeps a list from
    // arriving all the same.
    world.network.path = NetworkPath();
    service.troubles = {{.status = 400}};
    look(picker());
}
