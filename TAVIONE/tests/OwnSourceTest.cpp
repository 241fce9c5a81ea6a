// A tunnel on a source of the person's own stays there, whatever we reconnect it for and whatever becomes of the
// account's location.

#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/protection/DNSProtectionState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/configurations/ConfigImport.h"
#include "TAVIONE/configurations/ConfigsViewModel.h"
#include "TAVIONE/connection/AutoConnect.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/connection/restricted/VPNRepairService.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

// Imports a friend's source into a launched application, chooses it, and notes each start as
// password and node. The password tells whose source it is, the node tells the place. Each test
// runs once with the entries enabled and once with them disabled and cleared.
class OwnSource : public StoryStage, public testing::WithParamInterface<bool> {
protected:
    OwnSource()
    {
        haveRunBefore();
        launch();
        VPNEntries::shared().enabled = GetParam();
        if (!GetParam())
            VPNEntries::shared().clear();
        engine.changed = [this] {
            layTroubles();
            // The document is also empty at times, and such a change is no start.
            if (!engine.document.isEmpty())
                starts << engine.setting("password") + '@' + engine.node();
        };
        await(VPNLocationService::shared().loadLocations());

        chooseSource(id = import("friend@example.org"));
        own = service.accounts.ofIdentity(Accounts::email, "friend@example.org", {}).configToken + "@nl-ams.localhost";
    }
    /// Gives the new source's id.
    QString import(const QString &friendsEmail)
    {
        const auto &account = service.accounts.ofIdentity(Accounts::email, friendsEmail, {});
        outcome(importSubscription(service.origin() + "/api/vpn/subscription/" + account.configToken));
        // Relies on the newest import being the last of the list.
        return SubscriptionStore::shared().getImportedSubscriptions().last().id;
    }
    // Wants exactly one start in the whole test so far, so it has to come before any other
    // connect. The 20 seconds give an unwanted second start time to show itself.
    void connectWithIt()
    {
        ConnectToggle::shared().toggleConnection();
        ASSERT_TRUE(passUntilShown(VPNStatus::connected));
        pass(20s);
        ASSERT_EQ(starts, QStringList{own});
    }
    /// The tunnel is up on the account's own source, for so long already.
    void chooseItForTheNextPress(Seconds upFor)
    {
        chooseSource(ownSourceId);
        ASSERT_TRUE(connect());
        pass(upFor, 1s);
        chooseSource(id);
    }
    /// Begins a repair whose service channel is about to fail.
    bool searchInVain()
    {
        serviceIs = Service::down;
        nodes[Catalogue::address] = Node::fails;
        layTroubles();
        start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
        return passUntil([this] { return engine.node() == Catalogue::address; });
    }
    void expectAnotherStart()
    {
        pass(20s);
        // More than one start means that one has come since the last check, because the list is
        // cut down to a single entry below. This lets a test call it repeatedly.
        EXPECT_GT(starts.size(), 1);
        starts.removeDuplicates();
        EXPECT_EQ(starts, QStringList{own});
        EXPECT_EQ(shown(), VPNStatus::connected);
        EXPECT_FALSE(logged("askReplacement: server")) << "another node is asked for";
    }

    /// Whether the tunnel is up there on the account's own source, which is now the chosen one.
    void expectToHaveLeftItFor(const QString &group)
    {
        pass(40s);
        EXPECT_EQ(shown(), VPNStatus::connected);
        EXPECT_EQ(engine.node(), group + ".localhost");
        // The node alone doesn't tell the sources apart, since both can be at nl-ams. The password
        // does.
        EXPECT_NE(engine.setting("password"), own.section('@', 0, 0));
        EXPECT_EQ(chosenSourceId(), ownSourceId);
    }

    QStringList starts;
    QString id, own;
};

} // namespace

TEST_P(OwnSource, EveryConnectThatStandsForAPressTakesIt)
{
    ConnectToggle::shared().connectAgain();
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    vpn().disconnect(true);
    pass(5s);
    // The automatic connect runs with nobody pressing, and must take the chosen source just as the
    // toggle does.
    outcome(AutoConnect::onceIfNeeded());
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_EQ(starts, QStringList({own, own}));
}

TEST_P(OwnSource, ItsNodeIsReachedWhereIPv6IsDead)
{
    loseIPv6();
    chooseSource(import("robin@example.org"));
    ConnectToggle::shared().toggleConnection();
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
    // One address in brackets is still in the setting, so the connect succeeds within five seconds
    // although a dead IPv6 address is among those it may try.
    EXPECT_EQ(engine.setting("addresses").count("]:"), 1);
}

TEST_P(OwnSource, AReconnectForNewRulesKeepsIt)
{
    connectWithIt();
    // The rules are loaded and settled first, so that the exception is a change to them and brings
    // about the reconnect.
    outcome(DNSProtectionModel::shared().load());
    pass(10s);
    DNSProtectionModel::shared().addException("site.example");
    expectAnotherStart();
}

TEST_P(OwnSource, TheAccountsLocationLeavesItAlone)
{
    VPNLocationService::shared().recordSelection("de-fra");
    connectWithIt();
    VPNLocationService::shared().recordSelection("us-nyc");
    pass(40s);

    // The picked location becomes unselectable, which would be a reason to move a tunnel on the
    // account's source. The long wait gives such a move time to happen.
    for (auto &location : service.catalogue.locations) {
        location.isSelectable = location.group != "us-nyc";
        location.unselectableReason = "maintenance";
    }
    outcome(VPNLocationService::shared().loadLocations());
    pass(1000s, 1s);
    EXPECT_EQ(starts, QStringList{own});
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_P(OwnSource, APickLeavesItWithTheVPNOnOrOff)
{
    connectWithIt();
    VPNLocationModel().choose("us-nyc");
    expectToHaveLeftItFor("us-nyc");

    // With the VPN off, the pick can't show in a running tunnel. What the widget raises afterwards
    // tells whether it was taken.
    switchInWidget(false);
    pass(5s);
    chooseSource(id);
    pass(1s);
    // The same pick again is one too.
    VPNLocationModel().choose("us-nyc");
    pass(5s);
    switchInWidget(true);
    expectToHaveLeftItFor("us-nyc");
}

TEST_P(OwnSource, APickLeavesItAlsoWhileNewRulesAreOnTheirWay)
{
    connectWithIt();
    auto &protection = DNSProtectionModel::shared();
    protection.load();
    pass(1s);
    protection.toggle(DNSProtectionCategory::trackers, !protection.isOn(DNSProtectionCategory::trackers));
    // No time passes between the change of the rules and the pick, so the pick arrives before the
    // reconnect for the rules is through.
    VPNLocationModel().choose("us-nyc");
    expectToHaveLeftItFor("us-nyc");
}

TEST_P(OwnSource, APickLeavesItAlsoWhileItsConnectWaitsForTheNetwork)
{
    connectWithIt();
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    setNetwork(false);
    // This press finds no network and waits. The pick then comes during the wait, before the
    // network returns.
    ConnectToggle::shared().toggleConnection();
    pass(1s);
    VPNLocationModel().choose("us-nyc");
    pass(1s);
    setNetwork(true);
    expectToHaveLeftItFor("us-nyc");
    // The one start is that of the first connect. The waiting press must not raise the old source
    // before the pick gets its turn.
    EXPECT_EQ(starts.count(own), 1) << "the pick comes first";
}

TEST_P(OwnSource, APickThatIsTakenBackReturnsToIt)
{
    connectWithIt();
    auto &coordinator = LocationSwitchCoordinator::shared();
    const auto isAt = [&](LocationSwitchCoordinator::Phase phase) { return coordinator.phase() == phase; };
    // The service refuses the pick at once, so the tunnel isn't touched and no second start is
    // noted.
    service.troubles = {{.path = "/vpn/location", .status = 403}};
    VPNLocationModel().choose("us-nyc");
    pass(20s);
    EXPECT_EQ(chosenSourceId(), id);
    EXPECT_EQ(starts, QStringList{own});

    // The second pick fails later, by a way that suits the parameter. With entries the switch gets
    // as far as reconnecting, and saving the VPN's settings fails. Without them the request for a
    // configuration is never answered.
    const bool hasEntries = GetParam();
    service.troubles = {};
    if (!hasEntries)
        service.troubles = {{.path = "/vpn/config", .silent = true}};
    // Another that is only chosen for the next press doesn't take its tunnel.
    const auto next = import("another@example.org");
    chooseSource(next);
    VPNLocationModel().choose("us-nyc");
    if (hasEntries) {
        ASSERT_TRUE(passUntil([&] { return isAt(LocationSwitchCoordinator::Phase::reconnecting); }));
        world.vpn.failingCalls["save"] = VPNError(VPNError::connectionFailed, "Broken");
    }
    ASSERT_TRUE(passUntil([&] { return isAt(LocationSwitchCoordinator::Phase::idle); }));
    world.vpn.failingCalls.clear();
    pass(20s);
    EXPECT_EQ(chosenSourceId(), next);
    // With entries the tunnel was already given up and is raised again on its old source, which
    // makes two starts. Without them it was never lowered, so there is one. In both cases the
    // source chosen for the next press stays out of it.
    EXPECT_EQ(starts, QStringList(hasEntries ? 2 : 1, own));
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_P(OwnSource, ChosenForTheNextPressItNeverTakesTheTunnelOfAPickThatIsTakenBack)
{
    chooseItForTheNextPress(5s);
    auto &coordinator = LocationSwitchCoordinator::shared();
    service.troubles = {{.path = "/vpn/config", .silent = true}};
    VPNLocationModel().choose("us-nyc");
    pass(5s);
    // Somebody else has lowered the tunnel when the pick is taken back.
    start(vpn().flow().reconnect("test", {.whileDown = [&]() -> Task<> {
                                     while (coordinator.isSwitching() && co_await sleep(1s)) {}
                                 }}));
    ASSERT_TRUE(passUntil([&] { return !coordinator.isSwitching(); }));
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_FALSE(starts.contains(own)) << qPrintable(starts.join(' '));
}

TEST_P(OwnSource, ChosenForTheNextPressItIsNotWhatASearchForTheServiceRaises)
{
    chooseItForTheNextPress(40s);
    world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
    settle();
    // The tunnel has fallen, and asking for the service may raise one. It has to be that of the
    // account's source, since the other waits for a press.
    outcome(ServiceChannelGate::allowsForSession());
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_FALSE(starts.contains(own)) << qPrintable(starts.join(' '));
}

TEST_P(OwnSource, ASearchForTheServiceInVainGivesItBack)
{
    connectWithIt();
    ASSERT_TRUE(searchInVain());
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(starts.last(), own);

    // The second time the widget switches the tunnel off and on while the search is still running.
    // What it raises must be the person's source and not the service channel.
    ASSERT_TRUE(searchInVain());
    switchInWidget(false);
    pass(20s);
    switchInWidget(true);
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(starts.last(), own);
}

TEST_P(OwnSource, LeftDuringASearchForTheServiceInVainItIsNotWhatTheWidgetRaises)
{
    connectWithIt();
    // Lowers the tunnel first, so the search starts with the VPN off and has to leave it off when
    // it fails.
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    ASSERT_TRUE(searchInVain());
    chooseSource(ownSourceId);
    pass(90s);
    ASSERT_EQ(shown(), VPNStatus::disconnected);
    switchInWidget(true);
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_NE(starts.last(), own);
}

TEST_P(OwnSource, AServiceChannelLeavesItToTheWidgetThoughTheAccountHasNoConfiguration)
{
    connectWithIt();
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    auto &store = SubscriptionStore::shared();
    auto source = store.getProtectedSubscription().value();
    // Nothing of the account's is left to connect with, neither in its source nor in the entries,
    // so a repair can try the service channel alone.
    source.configStrings = {};
    store.updateSubscription(source);
    VPNEntries::shared().clear();
    serviceIs = Service::down;
    for (const bool rises : {false, true}) {
        // A node that hangs makes the repair end without a tunnel. A silent one lets the tunnel
        // come up. Either way the widget must find the person's source afterwards.
        nodes[Catalogue::address] = rises ? Node::isSilent : Node::hangs;
        layTroubles();
        const auto repair = start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
        ASSERT_TRUE(passUntil([&] { return rises ? isTunnelUp() : repair.isDone(); }));
        pass(5s);
        EXPECT_EQ(status(), rises ? VPNStatus::connected : VPNStatus::disconnected);
        switchInWidget(false);
        pass(5s);
        switchInWidget(true);
        pass(20s);
        EXPECT_EQ(shown(), VPNStatus::connected) << rises;
        EXPECT_EQ(starts.last(), own) << rises;
        EXPECT_FALSE(logged("No valid configuration found")) << "the widget alone would have failed";
        // Ends each round with the tunnel down, as the next repair needs it.
        switchInWidget(false);
        pass(5s);
    }
}

TEST_P(OwnSource, ARefusedPickOfTheTunnelsOwnPlaceLeavesItChosen)
{
    chooseItForTheNextPress(5s);
    service.troubles = {{.path = "/vpn/location", .status = 403}};
    // The refused pick names the place where the tunnel may already be. Taking it back must still
    // restore the chosen source, which differs from the tunnel's.
    VPNLocationModel().choose("nl-ams");
    pass(5s);
    EXPECT_EQ(chosenSourceId(), id);
    EXPECT_FALSE(starts.contains(own));
}

TEST_P(OwnSource, ChosenBeforeTheFirstConnectItIsTheWidgetsFirst)
{
    // Nothing has connected yet, so the choice alone has to leave the widget something to start.
    pass(1s);
    switchInWidget(true);
    pass(20s);
    EXPECT_EQ(starts, QStringList{own});
}

TEST_P(OwnSource, ChosenWhileAnotherIsUpItIsTheWidgetsNext)
{
    chooseSource(ownSourceId);
    ASSERT_TRUE(connect());
    chooseSource(id);
    pass(20s);
    // The choice doesn't move a tunnel that is up. It shows at the next start, here the widget's.
    EXPECT_FALSE(starts.contains(own));
    switchInWidget(false);
    pass(5s);
    switchInWidget(true);
    pass(20s);
    EXPECT_EQ(starts.last(), own);

    switchInWidget(false);
    pass(5s);
    // One that is removed gives way to the account's own.
    ConfigsViewModel configs;
    outcome<void>(configs.loadConfigs());
    configs.deleteConfig(id);
    pass(1s);
    switchInWidget(true);
    // The removed source was at nl-ams too, so it is the password in this check that proves the
    // change.
    expectToHaveLeftItFor("nl-ams");
}

TEST_P(OwnSource, ChosenWhileAnotherIsComingBackItIsTheWidgetsNextToo)
{
    chooseSource(ownSourceId);
    ASSERT_TRUE(connect());
    pass(40s, 1s);
    // All entries fail, so the tunnel that falls can't come back and the application keeps trying
    // while the other source is chosen.
    for (const auto &entry : std::as_const(service.catalogue.entries.entries))
        nodes[entry.name] = Node::fails;
    layTroubles();
    world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
    chooseSource(id);
    pass(5s);
    // The widget must act during such a pause. Were an attempt running, the test would go through
    // another case.
    ASSERT_EQ(world.vpn.status(), TunnelStatus::disconnected) << "it pauses between two attempts";
    switchInWidget(false);
    pass(0.5s);
    nodes.clear();
    layTroubles();
    switchInWidget(true);
    pass(20s);
    EXPECT_EQ(starts.last(), own);
}

TEST_P(OwnSource, TheAccountsOwnTakesItsPlaceAndNeverTheServiceAccount)
{
    connectWithIt();
    auto &store = SubscriptionStore::shared();
    auto source = store.getProtectedSubscription().value();
    // Nothing of the account's has come yet.
    source.configStrings = {builtInServiceChannelConfig()};
    store.updateSubscription(source);
    chooseSource(ownSourceId);
    switchInWidget(false);
    pass(5s);
    EXPECT_FALSE(isServiceAccountConfig(appGroupZuriruConfig()));
    switchInWidget(true);
    expectToHaveLeftItFor("nl-ams");
}

TEST_P(OwnSource, AWalkAndAWaitForTheNetworkKeepIt)
{
    nodes["nl-ams.localhost"] = Node::fails;
    // Wraps the first hook, of which it keeps a copy. At the first start the node still fails;
    // once a start is noted the nodes are cleared before the copy lays the troubles, so a later
    // attempt succeeds.
    engine.changed = [this, follow = engine.changed] {
        if (!starts.isEmpty())
            nodes.clear();
        follow();
    };
    ConnectToggle::shared().toggleConnection();
    expectAnotherStart();

    ConnectToggle::shared().toggleConnection();
    pass(5s);
    setNetwork(false);
    ConnectToggle::shared().toggleConnection();
    pass(30s);
    // The press waits without a start while the network is gone, so the next start can come only
    // after its return.
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    setNetwork(true);
    expectAnotherStart();
}

TEST_P(OwnSource, SwitchedOffWhileItWaitsForTheNetworkItGivesWay)
{
    connectWithIt();
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    setNetwork(false);
    ConnectToggle::shared().toggleConnection();
    pass(10s);
    // Switching off ends the waiting press. If it lived on, the returning network would raise the
    // source that was chosen when it was made.
    switchInWidget(false);
    chooseSource(ownSourceId);
    pass(1s);
    setNetwork(true);
    switchInWidget(true);
    expectToHaveLeftItFor("nl-ams");
}

TEST_P(OwnSource, APressOutlivesAnUplinkThatComesLate)
{
    // Unlike a press without a network, one without an uplink shows as connecting for the whole
    // gap. Each call needs the tunnel to be down, since the toggle would otherwise lower it.
    const auto outlives = [this](Seconds gone) {
        setUplink(false);
        ConnectToggle::shared().toggleConnection();
        pass(gone);
        EXPECT_EQ(shown(), VPNStatus::connecting);
        setUplink(true);
        pass(20s);
        return shown() == VPNStatus::connected;
    };
    EXPECT_TRUE(outlives(2s) && starts.last() == own);
    ConnectToggle::shared().toggleConnection();
    pass(5s);
    chooseSource(ownSourceId);
    // The longer gap is tried with the account's source, so the password must now differ from the
    // person's.
    EXPECT_TRUE(outlives(6s) && starts.last() != own);
}

TEST_P(OwnSource, AWidgetsStartThatWaitsForTheNetworkKeepsIt)
{
    pass(1s);
    setNetwork(false);
    switchInWidget(true);
    pass(1s);
    // The choice changes while the widget's start is waiting. That start keeps the source it was
    // made with.
    chooseSource(ownSourceId);
    pass(10s);
    // Forgets what was noted during the wait, so that the check covers just the start after the
    // network's return.
    starts.clear();
    setNetwork(true);
    pass(20s);
    EXPECT_EQ(starts, QStringList{own});
}

TEST_P(OwnSource, ASilentOneIsRaisedAgain)
{
    connectWithIt();
    nodes["nl-ams.localhost"] = Node::isSilent;
    layTroubles();
    // Long enough for the silence to be noticed. Only then does the node answer again, and the
    // tunnel must return to it with no other node asked for.
    pass(150s);
    nodes.clear();
    layTroubles();
    expectAnotherStart();
}

TEST_P(OwnSource, ARemovedOneIsNotRaisedAgain)
{
    connectWithIt();
    // The fixture imported a single source, so the first one is the one in use. The tunnel then
    // falls and must come back on another source, as the password shows.
    SubscriptionStore::shared().removeSubscription(SubscriptionStore::shared().getImportedSubscriptions().first().id);
    world.vpn.drop(VPNError(VPNError::connectionFailed, "Gone"));
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_NE(engine.setting("password"), own.section('@', 0, 0));
}

INSTANTIATE_TEST_SUITE_P(Entries, OwnSource, testing::Bool());
