#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class Locations : public ConnectionTest {
protected:
    void load() { await(locations.loadLocations()); }
    VPNLocation &offered(const QString &group)
    {
        return *std::ranges::find(service.catalogue.locations, group, &VPNLocation::group);
    }
    void takeOutOfService(const QString &group, const QString &reason)
    {
        offered(group).isSelectable = false;
        offered(group).unselectableReason = reason;
        offered(group).unselectableIsNodeState.reset();
    }

    VPNLocationService &locations = VPNLocationService::shared();
};

TEST_F(Locations, AListIsKeptForTheNextLaunchAndSharedWithTheWidget)
{
    EXPECT_TRUE(locations.isListStale());
    load();
    locations.recordSelection("de-fra");

    const VPNLocationService next;
    EXPECT_EQ(next.locations().size(), 6);
    EXPECT_EQ(next.defaultGroup(), "nl-ams");
    EXPECT_EQ(next.explicitSelection(), "de-fra");
    EXPECT_EQ(next.groupLabel("DE-FRA.localhost"), "de-fra");
    EXPECT_EQ(next.groupLabel("elsewhere.localhost"), "unknown");
    EXPECT_EQ(mappedGroup("us-nyc.localhost"), "us-nyc");
    EXPECT_EQ(AppGroup::defaults().get("vpnLocationDisplayNames", QVariantMap())["de-fra"].toString(),
              offered("de-fra").displayName());

    world.advance(600s);
    EXPECT_FALSE(locations.isListStale());
    world.advance(1s);
    EXPECT_TRUE(locations.isListStale());
    EXPECT_FALSE(locations.isLocationCacheOutdated());
    ServerLocationsVersion::remember("2");
    EXPECT_TRUE(locations.isLocationCacheOutdated());
}

TEST_F(Locations, AFailureIsShownOnlyForWantOfAListAndNeverCostsIt)
{
    service.troubles = {{.path = "/vpn/locations", .status = 500}};
    load();
    EXPECT_EQ(locations.errorMessage(), localized("failed_to_load"));
    EXPECT_FALSE(locations.isLoading());

    service.troubles = {};
    load();
    service.troubles = {{.path = "/vpn/locations", .status = 500}};
    load();
    EXPECT_EQ(locations.errorMessage(), std::nullopt);
    EXPECT_EQ(locations.locations().size(), 6);
}

TEST_F(Locations, ThePollEndsWithItsScreenOrItsSession)
{
    const auto poll = start(locations.pollWhileScreenShown());
    pass(125s, 5s);
    EXPECT_EQ(service.asked("/vpn/locations"), 3);
    poll.cancel();
    pass(125s, 5s);
    EXPECT_TRUE(poll.isDone());

    const auto token = *APIClient::shared().getAuthToken();
    APIClient::shared().clearAuthToken();
    await(locations.pollWhileScreenShown());
    EXPECT_EQ(service.asked("/vpn/locations"), 3);

    APIClient::shared().saveAuthToken(token);
    service.troubles = {{.path = "/vpn/locations", .status = 500}};
    const auto next = start(locations.pollWhileScreenShown());
    pass(30s, 5s);
    EXPECT_FALSE(next.isDone()) << "the last session's refusal is not this one's";
}

TEST_F(Locations, WhatBecomesOfAPickDependsOnTheAnswer)
{
    load();
    int alerts = 0;
    const auto assigned = observe<VPNLocationAssignedBySystem>([&] { ++alerts; });
    const auto pick = [&](const QString &group) {
        locations.recordSelection(group);
        return await(locations.selectLocation(group, false));
    };

    PendingAssignment::store("tt://a:b@old.localhost", "poll");
    service.troubles = {{.path = "/vpn/location", .status = 503}};
    EXPECT_EQ(pick("de-fra").kind, LocationSelectOutcome::unconfirmed);
    EXPECT_EQ(locations.pendingExplicitAssert, "de-fra");
    EXPECT_TRUE(locations.configsStaleSinceLocationChange);
    EXPECT_FALSE(PendingAssignment::stored());

    service.troubles = {};
    EXPECT_EQ(pick("us-nyc").kind, LocationSelectOutcome::accepted);
    EXPECT_EQ(locations.pendingExplicitAssert, std::nullopt);
    EXPECT_EQ(locations.assignedLocation()->group, "us-nyc");

    service.troubles = {{.path = "/vpn/location", .status = 403, .code = "ASSIGNED_BY_SYSTEM", .error = "No"}};
    EXPECT_EQ(pick("fi-hel").reason, "assigned_by_system");
    settle();
    EXPECT_EQ(locations.explicitSelection(), "us-nyc");
    EXPECT_EQ(alerts, 1);
}

TEST_F(Locations, ARefusalThatComesLateIsTheEndOfThatPickAlone)
{
    const auto pickUnheard = [&](const QString &group) {
        service.troubles = {{.path = "/vpn/location", .status = 503}};
        locations.recordSelection(group);
        await(locations.selectLocation(group, false));
        service.troubles = {{.path = "/vpn/location", .status = 403}};
    };
    load();
    pickUnheard("de-fra");
    await(locations.tellUntoldPick());
    EXPECT_EQ(locations.pendingExplicitAssert, std::nullopt) << "the next configuration would be asked for there";

    pickUnheard("de-fra");
    locations.recordSelection("us-nyc");
    await(locations.selectLocation("us-nyc", false));
    EXPECT_EQ(locations.explicitSelection(), "de-fra");
    EXPECT_EQ(locations.pendingExplicitAssert, "de-fra");
    EXPECT_EQ(VPNLocationService().pendingExplicitAssert, "de-fra");
}

TEST_F(Locations, APickThatIsCancelledOrOutlivesItsAccountRecordsNothing)
{
    service.troubles = {{.path = "/vpn/location", .delay = 2}};
    const auto cancelled = start(locations.selectLocation("de-fra", false));
    pass(1s);
    cancelled.cancel();
    const auto orphaned = start(locations.selectLocation("us-nyc", false));
    pass(1s);
    AccountEpoch::advance();
    ASSERT_TRUE(passUntil([&] { return orphaned.isDone(); }));

    EXPECT_THROW(cancelled.result(), TaskCancelled);
    EXPECT_THROW(orphaned.result(), TaskCancelled);
    EXPECT_EQ(locations.selectedGroup().get(), std::nullopt);
    EXPECT_EQ(locations.pendingExplicitAssert, std::nullopt);
}

TEST_F(Locations, OnlyANodesOwnStateCostsThePersonTheirChoice)
{
    locations.recordSelection("de-fra");
    takeOutOfService("de-fra", "overloaded");
    load();
    EXPECT_EQ(locations.explicitSelection(), "de-fra") << "just picked";

    world.advance(15s);
    takeOutOfService("de-fra", "update_required");
    load();
    EXPECT_EQ(locations.explicitSelection(), "de-fra");

    takeOutOfService("de-fra", "overloaded");
    load();
    EXPECT_EQ(locations.selectedGroup().get(), "nl-ams");
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);

    takeOutOfService("nl-ams", "maintenance");
    load();
    EXPECT_EQ(locations.selectedGroup().get(), std::nullopt);
}

TEST_F(Locations, ATunnelOnALostLocationIsRaisedAnewUnlessThePersonSwitchesOff)
{
    for (const bool switchesOff : {false, true}) {
        offered("de-fra").isSelectable = true;
        await(locations.selectLocation("de-fra", false));
        ASSERT_TRUE(connect());
        pass(15s, 1s);
        const auto starts = world.vpn.starts.size();
        takeOutOfService("de-fra", "maintenance");
        load();
        pass(1s);
        if (switchesOff)
            vpn().disconnect(true);
        pass(10s);
        EXPECT_EQ(world.vpn.starts.size(), starts + !switchesOff);
        EXPECT_EQ(status(), switchesOff ? VPNStatus::disconnected : VPNStatus::connected);
    }
}

TEST_F(Locations, AMoveOffALostLocationThatIsGivenUpNotifies)
{
    await(locations.selectLocation("de-fra", false));
    ASSERT_TRUE(connect());
    pass(15s, 1s);
    world.vpn.failingStarts.fill(VPNError(VPNError::connectionFailed, "Refused"), 100);
    takeOutOfService("de-fra", "maintenance");
    load();
    ASSERT_TRUE(passUntil([&] { return vpn().connectGaveUp.get(); }));
    EXPECT_EQ(TestNotifications::shared().shown.size(), 1);
}

TEST(Continents, AreOrderedAndNamedByTheServiceWhereItSaysSo)
{
    TestWorld world;
    const auto sections = ContinentGroup::of({
        {.group = "nowhere"},
        {.group = "tokyo", .continentCode = "AS", .continentName = "Asien", .continentNameLang = "de"},
        {.group = "slow", .continent = " EUROPE ", .latencyMs = 120},
        {.group = "unmeasured", .continentCode = "EU", .continentName = "Old World", .continentNameLang = "en-GB"},
        {.group = "near", .continent = "Europe", .latencyMs = 40},
        {.group = "pole", .continentCode = "AN", .continentName = "Antarktis", .continentOrder = 2},
    });
    QStringList told;
    for (const auto &section : sections) {
        told << section.title;
        for (const auto &location : section.locations)
            told.last() += " " + location.group;
    }
    EXPECT_EQ(told.join("; "), "Old World near slow unmeasured; Antarktis pole; Asia tokyo; Other nowhere");
}

} // namespace
