#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

using Phase = LocationSwitchCoordinator::Phase;
constexpr auto inFlightKey = "vpnLocationSwitchInFlightAt";

class LocationSwitch : public ConnectionTest {
protected:
    LocationSwitch() { await(locations.loadLocations()); }

    void pick(const QString &group)
    {
        vpn();
        coordinator.pick(group);
    }
    /// Lets the extension say that the next location looks good.
    void answerProbe()
    {
        world.vpn.onMessage = [](QByteArray) -> Task<std::optional<QByteArray>> {
            co_return R"([{"address": "127.0.0.1:443", "name": "us-nyc.localhost", "ok": true}])";
        };
    }
    bool passUntilPhase(Phase phase)
    {
        return passUntil([&] { return coordinator.phase() == phase; });
    }
    /// What the service was told of the switches, in order.
    QString told() const
    {
        QStringList states;
        for (const auto &event : events("location_switch"))
            states << *event.state + (event.detail ? ":" + *event.detail : "");
        return states.join(' ');
    }

    VPNLocationService &locations = VPNLocationService::shared();
    LocationSwitchCoordinator &coordinator = LocationSwitchCoordinator::shared();
};

TEST_F(LocationSwitch, MovesARunningTunnel)
{
    ASSERT_TRUE(connect());
    EXPECT_EQ(locations.connectedLocationLabel()->group, "nl-ams");
    pick("us-nyc");
    EXPECT_EQ(locations.displayedLocation()->group, "us-nyc");
    EXPECT_FALSE(locations.connectedLocationLabel());
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    EXPECT_TRUE(AppGroup::defaults().has(inFlightKey));

    ASSERT_TRUE(passUntilPhase(Phase::idle) && passUntilShown(VPNStatus::connected));
    EXPECT_EQ(AppliedNode::host(), "us-nyc.localhost");
    EXPECT_EQ(locations.connectedLocationLabel()->name, locations.displayName("us-nyc"));
    EXPECT_EQ(told(), "requested confirmed");
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_FALSE(AppGroup::defaults().has(inFlightKey));
}

TEST_F(LocationSwitch, RaisesNothingForWhoWasNotConnected)
{
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::idle));
    pass(5s);
    EXPECT_EQ(locations.displayedLocation()->group, "us-nyc");
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(LocationSwitch, KeepsTheTunnelWhenTheServiceRefusesOrGivesNoConfiguration)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    for (const Trouble &trouble : {Trouble{.path = "/vpn/location", .status = 403}, //
                                   Trouble{.path = "/vpn/config", .silent = true}}) {
        service.troubles = {trouble};
        pick("us-nyc");
        ASSERT_TRUE(passUntilPhase(Phase::idle));
        pass(1s);
        EXPECT_EQ(locations.explicitSelection(), std::nullopt);
    }
    EXPECT_EQ(told(), "refused:unknown requested not_applied:config_unavailable");
    const auto &notifications = TestNotifications::shared().shown;
    EXPECT_EQ(notifications.value(0).body, "Unavailable: New York. Connected: Amsterdam.");
    EXPECT_TRUE(world.vpn.stops.isEmpty());
    service.troubles = {};
    await(locations.loadLocations());
    EXPECT_EQ(locations.assignedLocation()->group, "nl-ams");
}

TEST_F(LocationSwitch, APickWhileTheTunnelIsDownInheritsTheReconnectAlsoWhenRefused)
{
    ASSERT_TRUE(connect());
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    pick("de-fra");
    drain();
    EXPECT_TRUE(AppGroup::defaults().has(inFlightKey));
    ASSERT_TRUE(passUntilPhase(Phase::idle) && passUntilShown(VPNStatus::connected));
    EXPECT_EQ(AppliedNode::host(), "de-fra.localhost");

    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    service.troubles = {{.path = "/vpn/location", .status = 403}};
    pick("nl-ams");
    ASSERT_TRUE(passUntilPhase(Phase::idle) && passUntilShown(VPNStatus::connected));
    EXPECT_EQ(locations.explicitSelection(), "de-fra");
    EXPECT_EQ(world.vpn.starts.size(), 3);
}

TEST_F(LocationSwitch, EndsWhenThePersonSwitchesOffOrQuitsAtAnyMoment)
{
    service.troubles = {{.path = "/vpn/location", .delay = 0.5}};
    for (int moment = 0; moment < 16; ++moment) {
        ASSERT_TRUE(connect());
        pick(moment % 2 ? "de-fra" : "us-nyc");
        pass(moment / 2 * 0.25s);
        vpn().disconnect(moment % 2 == 0);
        drain();
        const auto starts = world.vpn.starts.size();
        pass(20s, 1s);
        ASSERT_EQ(world.vpn.starts.size(), starts) << moment;
        ASSERT_EQ(status(), VPNStatus::disconnected) << moment;
        ASSERT_EQ(DesiredState::get(), false) << moment;
        ASSERT_FALSE(coordinator.isSwitching());
    }
}

TEST_F(LocationSwitch, AFailedReconnectIsToldAndTakesBackAChoiceThatLookedGood)
{
    const auto next = [] { return ConfigLink::parse(appGroupZuriruConfig())->host; };
    ASSERT_TRUE(connect());
    pass(31s, 1s);
    const auto home = next();
    answerProbe();
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    world.vpn.failingCalls["save"] = VPNError(VPNError::connectionFailed, "Broken");
    ASSERT_TRUE(passUntilPhase(Phase::idle));
    EXPECT_EQ(told(), "requested not_applied:connect_failed reverted:connect_failed");
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);
    EXPECT_TRUE(passUntil([&] { return vpn().connectGaveUp.get(); }));
    EXPECT_NE(shown(), VPNStatus::connecting);
    EXPECT_EQ(next(), home) << "the widget would raise it there";
}

TEST_F(LocationSwitch, AReconnectThatFailsWithTheVPNServiceIsTriedAgainAtOnce)
{
    ASSERT_TRUE(connect());
    answerProbe();
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    world.vpn.failingCalls["start"] = VPNError(VPNError::serviceUnavailable, "The VPN service has ended");
    const auto mended = vpn().status.observe([&](const VPNStatus &now) {
        if (now == VPNStatus::error)
            world.vpn.failingCalls.clear();
    });
    ASSERT_TRUE(passUntilPhase(Phase::idle));
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
    EXPECT_EQ(AppliedNode::host(), "us-nyc.localhost");
    EXPECT_EQ(locations.explicitSelection(), "us-nyc");
}

TEST_F(LocationSwitch, APickOfTheTunnelsOwnLocationOnlyKeepsItThere)
{
    ASSERT_TRUE(connect());
    EXPECT_EQ(locations.explicitSelection(), std::nullopt);
    const int told = service.asked("/vpn/location");
    for (int taps = 0; taps < 2; ++taps) {
        VPNLocationModel().choose("nl-ams");
        pass(5s);
    }
    EXPECT_EQ(locations.explicitSelection(), "nl-ams");
    EXPECT_EQ(service.asked("/vpn/location"), told + 1);
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(LocationSwitch, OneThatMovesNoTunnelLeavesAFailedPressItsSheet)
{
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    pass(5s);
    service.troubles = {{.path = "/vpn/location", .silent = true}};
    world.vpn.failingCalls["start"] = VPNError(VPNError::connectionFailed, "Broken");
    pick("us-nyc");
    press();
    EXPECT_TRUE(passUntil([&] { return vpn().showConnectFailedSheet.get(); }));
}

TEST_F(LocationSwitch, NorDoesOneWhoseTunnelThePersonHasSwitchedOff)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    service.troubles = {{.path = "/vpn/location", .silent = true}};
    pick("us-nyc");
    pass(1s);
    switchInWidget(false);
    pass(1s);
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    switchInWidget(true);
    pass(5s);
    ASSERT_TRUE(coordinator.isSwitching());
    pass(60s);
    EXPECT_TRUE(vpn().showConnectFailedSheet);
}

TEST_F(LocationSwitch, OneThatTheWidgetOvertakesLeavesTheOutcomeToThatStart)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    pass(31s);
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    switchInWidget(true);
    EXPECT_TRUE(passUntil([this] { return vpn().showConnectFailedSheet.get(); }));
}

TEST_F(LocationSwitch, APickMovesTheTunnelThatOvertookTheLastOne)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    pick("us-nyc");
    ASSERT_TRUE(passUntilPhase(Phase::reconnecting));
    world.vpn.failingStarts = {VPNError(VPNError::connectionFailed, "Refused")};
    switchInWidget(true);
    ASSERT_TRUE(passUntil([this] { return status() == VPNStatus::connected; }, 1s));
    ASSERT_TRUE(coordinator.isSwitching());
    pick("de-fra");
    ASSERT_TRUE(passUntilPhase(Phase::idle) && passUntilShown(VPNStatus::connected));
    EXPECT_EQ(AppliedNode::host(), "de-fra.localhost");
}

TEST_F(LocationSwitch, APickMovesTheTunnelThatIsSwitchedOffAndOnMeanwhile)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    service.troubles = {{.path = "/vpn/location", .delay = 5}};
    pick("us-nyc");
    pass(1s);
    switchInWidget(false);
    pass(1s);
    switchInWidget(true);
    ASSERT_TRUE(passUntilPhase(Phase::idle) && passUntilShown(VPNStatus::connected));
    EXPECT_EQ(AppliedNode::host(), "us-nyc.localhost");
}

TEST_F(LocationSwitch, EveryStartIsNotedForTheNextRunUntilItIsOver)
{
    const auto isNoted = [] { return AppGroup::defaults().has(inFlightKey); };
    world.vpn.holdsStarts = true;
    press();
    ASSERT_TRUE(passUntil([this] { return world.vpn.status() == TunnelStatus::connecting; }));
    EXPECT_TRUE(isNoted());
    world.vpn.finishStart();
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_FALSE(isNoted());

    pick("us-nyc");
    ASSERT_TRUE(passUntil([this] { return world.vpn.status() == TunnelStatus::connecting; }));
    pass(1s);
    EXPECT_TRUE(isNoted());
    vpn().disconnect(true);
    EXPECT_FALSE(isNoted());
}

TEST_F(LocationSwitch, OneThatAnEarlierRunLeftUnfinishedRestoresTheWishForTenMinutes)
{
    for (const auto &[age, restores] : {std::pair{600, false}, {-5, false}, {599, true}}) {
        DesiredState::set(false, "app:disconnect()");
        AppGroup::defaults().set(inFlightKey, world.clock.now() - age);
        vpn().recovery().resumeInterruptedStart();
        EXPECT_EQ(DesiredState::get(), restores) << age;
        EXPECT_FALSE(AppGroup::defaults().has(inFlightKey));
    }
}

TEST_F(LocationSwitch, OneThatAnEarlierRunLeftUnfinishedConnectsUnlessSwitchedOff)
{
    for (const bool isSwitchedOff : {true, false}) {
        vpn().disconnect(true);
        pass(6s);
        DesiredState::setSwitchedOff(isSwitchedOff);
        AppGroup::defaults().set(inFlightKey, world.clock.now());
        setUplink(false);
        vpn().recovery().resumeInterruptedStart();
        pass(8s);
        setUplink(true);
        EXPECT_EQ(passUntilShown(VPNStatus::connected, 30s), !isSwitchedOff);
    }
}

} // namespace
