#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/LocationRow.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

class LocationPickerTest : public ConnectionTest {
protected:
    void offer(const QList<VPNLocation> &locations)
    {
        service.catalogue.locations = locations;
        vpn();
        await(VPNLocationService::shared().loadLocations());
    }
    void offerMany(int count)
    {
        QList<VPNLocation> locations;
        for (int i = 0; i < count; ++i) {
            locations << VPNLocation{.group = formatted(u"g%04d", i),
                                     .city = formatted(u"City %04d", i),
                                     .country = "Land",
                                     .flag = "🇫🇮",
                                     .continentCode = i % 2 ? "EU" : "AS"};
        }
        offer(locations);
    }
    static QQuickWindow &picker() { return MacWindowManager::shared().show(MacWindowManager::ServerPicker); }
};

} // namespace

TEST(LocationRowTest, SaysWhatIsTheMatter)
{
    const TestWorld world;
    using Texts = QMap<QString, QString>;
    const struct {
        VPNLocation location;
        QString status;
        bool warns, isUnavailable;
    } cases[]{
        {{}, "", false, false},
        {{.isHealthy = false}, localized("vpn_location_maintenance"), true, true},
        {{.isHealthy = false, .isSelectable = true}, "", false, false},
        {{.isSelectable = true, .state = "full"}, localized("vpn_location_full"), true, false},
        {{.state = "full", .stateText = "Packed", .stateTextLang = "EN-gb"}, "Packed", true, false},
        {{.state = "full", .stateText = "Voll", .stateTextLang = "de"}, localized("vpn_location_full"), true, false},
        {{.state = "odd", .stateText = "Odd"}, "", false, false},
        {{.state = "available", .stateText = "Fine", .stateTextLang = "en"}, "", false, false},
        {{.badges = {{"country_blocked"}}, .state = "full"}, localized("vpn_location_country_blocked"), false, false},
        {{.badges = {{"country_blocked"}},
          .badgeTexts = Texts{{"country_blocked", "Not here"}},
          .badgeTextsLang = "de",
          .badgeTextLangs = Texts{{"country_blocked", "en"}}},
         "Not here",
         false,
         false},
        {{.isSelectable = false}, localized("vpn_location_unavailable"), true, true},
        {{.isSelectable = false, .unselectableReason = "assigned_by_system"},
         localized("vpn_location_assigned_by_system"),
         false,
         true},
        {{.isSelectable = true, .unselectableReason = "overloaded"}, "", false, true},
        {{.isSelectable = false, .unselectableReason = "overload"}, localized("vpn_location_overloaded"), true, true},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(&one - cases);
        const auto row = LocationRow::of(one.location);
        EXPECT_EQ(row.status, one.status);
        EXPECT_EQ(row.warns, one.warns);
        EXPECT_EQ(row.isUnavailable, one.isUnavailable);
    }
}

TEST_F(LocationPickerTest, AClickHasARuleOfItsOwn)
{
    offer({{.group = "sick", .isHealthy = false},
           {.group = "full", .isSelectable = false, .unselectableReason = "full"},
           {.group = "new",
            .isSelectable = false,
            .minVersion = VPNLocation::MinVersion{.ios = "3.2", .macos = "1.4"},
            .unselectableReason = "app_version_too_old"},
           {.group = "dim", .isSelectable = true, .unselectableReason = "overloaded"}});
    VPNLocationModel model;
    model.choose("sick");
    model.choose("full");
    EXPECT_FALSE(model.property("showsAlert").toBool());
    ClientPolicy::absorb({{"showUpdateNotices", 0}});
    model.choose("new");
    EXPECT_FALSE(model.property("showsAlert").toBool());
    ClientPolicy::absorb({{"showUpdateNotices", 1}});
    model.choose("new");
    EXPECT_EQ(model.property("alertText").toString(), localized("vpn_location_update_required_format", "1.4"));
    EXPECT_FALSE(LocationSwitchCoordinator::shared().isSwitching());

    model.choose("dim");
    EXPECT_EQ(VPNLocationService::shared().explicitSelection(), "dim");
}

TEST_F(LocationPickerTest, AnEmptyListSaysWhyAndF5LoadsAgain)
{
    service.troubles = {{.path = "/vpn/locations", .status = 400}};
    Hands hands(picker());
    ASSERT_TRUE(hands.waitFor(localized("failed_to_load")));
    service.troubles.clear();
    hands.press(Qt::Key_F5);
    ASSERT_TRUE(hands.waitFor(service.catalogue.location("de-fra").displayName()));
    EXPECT_FALSE(hands.sees(localized("failed_to_load")));

    const int asked = service.asked("/vpn/locations");
    post(VPNLocationAssignedBySystem{});
    EXPECT_TRUE(hands.waitFor(localized("vpn_location_assigned_title")));
    EXPECT_TRUE(waitUntil([&] { return service.asked("/vpn/locations") == asked + 1; }));

    hands.press(Qt::Key_Escape);
    ASSERT_TRUE(waitUntil([&] { return !hands.sees(localized("ok")); }));
    hands.press(Qt::Key_Escape);
    EXPECT_FALSE(MacWindowManager::shared().window(MacWindowManager::ServerPicker));
    pass(1h, 1min);
    EXPECT_EQ(service.asked("/vpn/locations"), asked + 1);
}

TEST_F(LocationPickerTest, AWindowThatGetsNarrowAtOnceHidesNothing)
{
    offerMany(3);
    auto &window = picker();
    const Hands hands(window);
    ASSERT_TRUE(hands.waitFor("City 0001, Land"));
    for (const int width : {900, 440}) {
        window.resize(width, 640);
        EXPECT_TRUE(waitUntil([&] { return hands.item("locations")->width() == width; })) << width;
    }
}

TEST_F(LocationPickerTest, AThousandLocationsOpenAtTheCurrentOneAndOnlyAFewAreBuilt)
{
    offerMany(1000);
    VPNLocationService::shared().recordSelection("g0700");
    auto &window = picker();
    Hands hands(window);
    EXPECT_TRUE(hands.waitFor(service.catalogue.location("g0700").displayName()));

    constexpr int frames = 30;
    auto *list = hands.item("locations");
    QElapsedTimer watch;
    watch.start();
    for (int i = 0; i < frames; ++i) {
        list->setProperty("contentY", list->property("contentY").toDouble() - 40);
        window.grabWindow();
    }
    std::printf("1,000 locations: %.1f ms a frame at 40 pixels each\n", double(watch.elapsed()) / frames);
    EXPECT_LT(hands.texts().filter("City").size(), 30);
}
