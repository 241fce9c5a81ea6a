/*
 * Checks when a substitute tunnel on the service account may rise, what takes its place and what
 * it must leave behind. Each test sets up a simulated service, network and VPN, raises the channel
 * directly or through a press, a preflight or a repair, and then lets simulated time pass. The
 * outcome is read from the recorded starts, the logged events, the stored marks and the system's
 * profile. Many tests wrap world.vpn.onStart or hold starts and stops to catch a tunnel halfway,
 * so the order in which those hooks and flags are set is part of the scenario.
 */
#include "TAVICore/tunnel/ServiceChannel.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/http/URLError.h"
#include "Platform/process/Program.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/AuthPreflight.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/connection/restricted/VPNRepairService.h"
#include "TAVIONE/launch/MenuBarIcon.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/network/NetworkPolicyStore.h"
#include "TAVIONE/popover/ConnectionModel.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

namespace {

using Purpose = ServiceChannelGate::Purpose;
using Phase = RestrictedAreaInitController::Phase;

/// A network in which the service is silent on every host, unless a tunnel is up.
class Channel : public ConnectionTest {
protected:
    Channel()
    {
        service.lendServiceAccount();
        vpn();
    }

    // Swaps the service's troubles at each change of status: silence while no tunnel is connected,
    // and throughTunnel while one is. Whose tunnel it is makes no difference, so the person's own
    // opens the service too. The observation is kept in a member, because it has to outlive this
    // call.
    void block(const QList<Trouble> &throughTunnel = {})
    {
        reachesCanaries = false;
        blocking_ = vpn().status.observe([=, this](const VPNStatus &status) {
            service.troubles = status == VPNStatus::connected ? throughTunnel : QList<Trouble>{{.silent = true}};
        });
        settle();
    }
    /// Lets every start of the channel hang, and no other.
    void hangChannel()
    {
        // Wraps the hook that was there before, copied into rise ahead of the assignment. The flag
        // is set anew at each start, so it stays true from a start of the channel until the next
        // start of the person's own tunnel. Tests wait for it as the sign that the channel has
        // been tried.
        world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
            world.vpn.holdsStarts = isServiceAccountConfig(start.profile.configuration["config"]);
            co_await rise(start);
        };
    }
    // Drops the token and marks the sign-out as wanted. Tests that clear the token alone stand for
    // a lost session, which is a different case: a repair may then sign in by itself.
    void signOut()
    {
        APIClient::shared().clearAuthToken();
        ServiceChannelGate::markSignedOutDeliberately(true);
    }
    // Lets time pass until the task is done and hands its result on. It uses EXPECT_TRUE because
    // ASSERT_TRUE cannot stand in a function that returns a value.
    template <class T> T finish(Task<T> task)
    {
        const auto running = start(std::move(task));
        EXPECT_TRUE(passUntil([&] { return running.isDone(); }));
        return running.result();
    }
    // Asks for status() and not for shown(), since a channel raised for a lost configuration is
    // connected while the person still sees it connecting.
    bool isUpOnChannel() { return status() == VPNStatus::connected && vpn().isOnServiceChannel(); }
    bool isUpOnPersonal() { return shown() == VPNStatus::connected && !vpn().isOnServiceChannel(); }
    void expectNoFall()
    {
        int falls = 0;
        // Counts each report of another status during the 20 s, so a fall that is mended at once
        // is noticed too, where a look at the end would miss it. The caller has to be connected
        // already.
        const auto falling = vpn().status.observe([&](const VPNStatus &now) { falls += now != VPNStatus::connected; });
        pass(20s);
        EXPECT_EQ(falls, 0);
    }
    // Needs a decision to have been recorded before. In spite of the event's name, tests read it
    // after permitted decisions as well as after refused ones.
    QString lastDecision() const { return *events("k3_suppressed_returning_user").last().reason; }
    // The state demanded once a channel is over: the system is down, neither the memory nor the
    // stored marks speak of a channel, and the service account's configuration is gone from the
    // first profile. value(0) is used because there may be no profile.
    void expectNothingLeft()
    {
        EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
        EXPECT_FALSE(vpn().isOnServiceChannel());
        EXPECT_EQ(ServiceChannelMarks::stored(), ServiceChannelMarks());
        EXPECT_FALSE(isServiceAccountConfig(world.vpn.profiles().value(0).configuration.value("config")));
    }

    // The service answers except for the configuration, so a channel can stand without finding
    // anything to be exchanged for.
    const QList<Trouble> noConfiguration = {{.path = "/vpn/config", .status = 404}};
    RestrictedAreaInitController &controller = RestrictedAreaInitController::shared();

private:
    Observation blocking_;
};

TEST_F(Channel, FetchesALostConfigurationAndIsLeft)
{
    ServiceChannelGate::recordAccountEstablished();
    block();
    (void)press();
    ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }));
    EXPECT_EQ(events("bundle_active").first().context["why"].toString(), "config_lost");
    EXPECT_EQ(events("bundle_closed").last().reason, "personal_config_received");
    EXPECT_EQ(events("bundle_closed").last().result, "closed");
    EXPECT_TRUE(storedPersonalConfig());

    // Goes beyond the five minutes after which a channel is cut. A deadline left over from the
    // first start would show here as a fall or a third start; the two expected ones are the
    // channel and the person's tunnel.
    pass(400s, 5s);
    EXPECT_TRUE(isUpOnPersonal());
    EXPECT_EQ(world.vpn.starts.size(), 2);
}

TEST_F(Channel, AsksThePersonWhenTheLostConfigurationDoesNotCome)
{
    ServiceChannelGate::recordAccountEstablished();
    block(noConfiguration);
    (void)press();
    // The limit of 200 s lies below the channel's five minutes, so it is the failed fetch that
    // brings the sheet and not the deadline.
    ASSERT_TRUE(passUntil([&] { return vpn().showPersonalConfigSheet.get(); }, 200s));
    EXPECT_EQ(events("bundle_closed").last().reason, "config_lost_failed");
    pass(100s, 5s);
    expectNothingLeft();
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Channel, ForALostConfigurationNeverShowsAsOn)
{
    // Has to come before block(), after which the service is silent without a tunnel.
    await(NetworkPolicyStore::shared().refresh());
    ServiceChannelGate::recordAccountEstablished();
    // Unlike in the two tests above, something is stored here, but the link is cut short.
    ConfigCache::write("trusttunnel://cut-sho");
    block(noConfiguration);
    (void)press();
    ASSERT_TRUE(passUntil([&] { return isUpOnChannel(); }));
    ASSERT_TRUE(isServiceChannelRestricted());
    // The tunnel itself is connected at this point, as isUpOnChannel() has just shown. The window
    // and the menu bar must both keep that back, because the channel does not carry the person's
    // traffic at large.
    EXPECT_EQ(vpn().effectiveStatus.get(), VPNStatus::connecting);
    EXPECT_EQ(MenuBarIcon::shownStatus(), VPNStatus::connecting);

    world.vpn.drop();
    EXPECT_FALSE(passUntilShown(VPNStatus::connected, 20s));
    EXPECT_TRUE(vpn().showPersonalConfigSheet) << "nor does its fall go unsaid";
}

TEST_F(Channel, ForALostConfigurationIsNarrowInTheProfileTooAfterASecondStart)
{
    await(NetworkPolicyStore::shared().refresh());
    ServiceChannelGate::recordAccountEstablished();
    block(noConfiguration);
    (void)press();
    pass(1s);
    // Both are held so that the restart can be caught halfway. The log line shows that it has
    // begun, and finishStop() then lets the held stop through, after which the start can follow.
    world.vpn.holdsStarts = world.vpn.holdsStops = true;
    world.vpn.raise();
    ASSERT_TRUE(passUntil([&] { return logged("kicking stop→start once"); }));
    pass(1s);
    world.vpn.holdsStarts = world.vpn.holdsStops = false;
    world.vpn.finishStop();
    ASSERT_TRUE(passUntil([&] { return isUpOnChannel(); }));
    EXPECT_FALSE(world.vpn.starts.last().profile.configuration["config"].contains("0.0.0.0/0"));
}

TEST_F(Channel, ForASignInShowsAsOnButNowhere)
{
    signOut();
    // Recorded so that there is a location which the labels could wrongly show: the channel does
    // not lead there.
    VPNLocationService::shared().recordSelection("de-fra");
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(ConnectionModel().connectedLocationLabel(), "");
    EXPECT_EQ(appliedLocationLabel(), std::nullopt);
}

TEST_F(Channel, IsCutAfterFiveMinutesAndGivesTheDirectAddressBack)
{
    Program::shared().settings["ServiceAddress"] = "127.0.0.1";
    service.troubles = noConfiguration;
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    EXPECT_TRUE(logged("direct backend IP = 127.0.0.1"));
    // The deadline is 300 s. After 290 s the channel must still stand, and the next 60 s lead to
    // 350 s, by which time it must be gone. A single start shows that it was cut and not renewed.
    pass(290s, 2s);
    EXPECT_TRUE(isUpOnChannel());
    pass(60s, 2s);
    expectNothingLeft();
    EXPECT_EQ(events("bundle_closed").last().reason, "config_unreachable");
    EXPECT_TRUE(vpn().showConnectFailedSheet.get());
    EXPECT_TRUE(logged("direct backend IP = nil"));
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Channel, IsLeftByItselfOnceAConfigurationCanBeHad)
{
    // Nothing is wrong with the service once the tunnel is up, and the session is kept, so the
    // configuration can be fetched through the channel. The second start is that of the person's
    // tunnel.
    block();
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 60s));
    EXPECT_EQ(ServiceChannelMarks::stored(), ServiceChannelMarks());
    EXPECT_EQ(world.vpn.starts.size(), 2);
}

TEST_F(Channel, ThatFellIsNotRaisedAgain)
{
    // Without a session no configuration can be fetched, so the channel is not exchanged for a
    // personal tunnel before it is dropped.
    signOut();
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    world.vpn.drop();
    pass(120s, 1s);
    expectNothingLeft();
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Channel, ThatFallsSilentIsStopped)
{
    signOut();
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    // The tunnel stays connected but carries nothing. The 100 s that follow end well before the
    // five minutes, so the silence itself has to be noticed.
    carriesTraffic = false;
    pass(100s, 1s);
    expectNothingLeft();
}

TEST_F(Channel, IsNotRaisedAfterThePersonCalledItOffBetweenTwoAttempts)
{
    // Takes the number of starts as it is now and lets 120 s pass, four times what an attempt is
    // given. An attempt that was merely waiting for its next turn would add a start in that time.
    const auto expectRest = [&] {
        const auto starts = world.vpn.starts.size();
        pass(120s, 2s);
        EXPECT_EQ(world.vpn.starts.size(), starts);
        EXPECT_TRUE(vpn().displayStatus().isDown());
        expectNothingLeft();
    };
    world.vpn.holdsStarts = true;
    start(RestrictedAreaBootstrap::raiseServiceChannel(30s));
    pass(2s);
    switchInWidget(false);
    expectRest();

    // Without a network the attempt is left waiting, and it is cancelled after 6 s. The network
    // comes back later, which must not wake it.
    setNetwork(false);
    const auto raising = start(controller.runConnect(30, true, {}));
    pass(6s);
    raising.cancel();
    pass(5s);
    setNetwork(true);
    expectRest();

    // Nor after its caller has given up for want of a network.
    setNetwork(false);
    EXPECT_FALSE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    setNetwork(true);
    expectRest();
}

TEST_F(Channel, LeavesThePersonsPressBetweenTwoAttemptsAlone)
{
    ASSERT_TRUE(connect());
    // A connect by itself leaves only entries stored, as
    // TriedInVainLeavesNothingWhereOnlyEntriesAreStored asserts. The configuration in use is
    // therefore stored by hand as the personal one, here and in the tests below that begin alike.
    storePersonalConfig(appGroupZuriruConfig());
    vpn().disconnect(true);
    pass(5s);
    world.vpn.holdsStarts = true;
    const auto raising = start(RestrictedAreaBootstrap::raiseServiceChannel(40s));
    // Waits for the start to hang and then to be given up, which leads into the gap between two
    // attempts. The list of starts is emptied there, so that the count at the end begins with the
    // press.
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::connecting; }));
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::disconnected; }));
    world.vpn.starts.clear();
    press();
    pass(5s);
    world.vpn.finishStart();
    ASSERT_TRUE(passUntil([&] { return raising.isDone(); }));
    // The caller is told of success although the tunnel that rose is the person's own: the press
    // took the place of the next attempt.
    EXPECT_TRUE(raising.result());
    EXPECT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 10s));
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Channel, StandsWhenTheChosenLocationClosesOrAnotherIsPicked)
{
    await(VPNLocationService::shared().loadLocations());
    VPNLocationService::shared().recordSelection("de-fra");
    pass(20s);
    // Keeps the channel from finding a configuration, since it would otherwise be left for a
    // personal tunnel before the locations change.
    service.troubles = noConfiguration;
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(30s)));
    for (auto &location : service.catalogue.locations) {
        location.isSelectable = location.group != "de-fra";
        location.unselectableReason = "maintenance";
    }
    outcome(VPNLocationService::shared().loadLocations());
    pass(10s);
    VPNLocationModel().choose("us-nyc");
    pass(40s);
    EXPECT_TRUE(isUpOnChannel());
    // Neither the closing of the chosen location nor the new choice has led to a start: both
    // concern the person's own tunnels.
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Channel, TriedInVainIsNotTheSourceOfLaterTunnels)
{
    await(VPNLocationService::shared().loadLocations());
    world.vpn.holdsStarts = true;
    EXPECT_FALSE(finish(RestrictedAreaBootstrap::raiseServiceChannel(10s)));
    world.vpn.holdsStarts = false;
    storePersonalConfig(service.configLink(service.accounts.ofDevice("pc"), service.catalogue.entryFor("")));
    vpn().channel().clearServiceChannelMarks(*storedPersonalConfig());
    // The widget switches on while there is no network, so this start cannot succeed at once and
    // has to be caught up on when the network is back.
    setNetwork(false);
    switchInWidget(true);
    pass(30s);
    setNetwork(true);
    ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 30s)) << "the start is made good";

    // While a channel is up, such a choice changes nothing, as the test above shows. That the
    // group follows here proves that the new tunnel is not taken for a channel after the vain
    // attempt.
    VPNLocationModel().choose("us-nyc");
    EXPECT_TRUE(passUntil([&] { return vpn().entries().currentGroup() == "us-nyc"; }, 30s));
}

TEST_F(Channel, TriedInVainLeavesNothingWhereOnlyEntriesAreStored)
{
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    pass(5s);
    // With no personal configuration stored there is nothing to put in the place of the service
    // account's, and yet that must not stay in the profile.
    ASSERT_FALSE(storedPersonalConfig());
    world.vpn.holdsStarts = true;
    EXPECT_FALSE(finish(RestrictedAreaBootstrap::raiseServiceChannel(10s)));
    pass(20s);
    expectNothingLeft();
}

TEST_F(Channel, SwitchedOffLeavesAnEntryToTheWidgetWhereOnlyEntriesAreStored)
{
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    pass(5s);
    ASSERT_FALSE(storedPersonalConfig());
    ASSERT_TRUE(finish(RestrictedAreaBootstrap::raiseServiceChannel(10s)));
    vpn().disconnect(true);
    pass(5s);
    expectNothingLeft();
    // The shared configuration has to name an entry's node again. Were the service account's left
    // in it, the widget would raise the channel at its next switch.
    EXPECT_EQ(configHost(appGroupZuriruConfig()), "nl-ams.localhost");
}

TEST_F(Channel, DoesNotTakeThePlaceOfATunnelThatThePersonSwitchedOff)
{
    storePersonalConfig(service.configLink(service.accounts.ofDevice("pc"), service.catalogue.entryFor("")));
    block();
    // Keeps the person's own tunnel connecting, which both seekers try first. That leaves a moment
    // in which to switch it off, before the channel would have its turn.
    world.vpn.holdsStarts = true;
    const std::function<Task<>()> seekers[]{
        []() -> Task<> { co_await AuthPreflight::prepare(); },
        []() -> Task<> { co_await VPNRepairService::run(VPNRepairService::RepairSource::settings); }};
    for (const auto &seeker : seekers) {
        start(seeker());
        ASSERT_TRUE(passUntil([&] { return world.vpn.status() == TunnelStatus::connecting; }));
        vpn().disconnect(true);
        pass(100s, 1s);
        // Asked in each round, after 100 s: a seeker that overlooked the switch would have gone on
        // to the channel by then.
        EXPECT_TRUE(events("bundle_active").isEmpty());
    }
}

TEST_F(Channel, NorOfOneThatTheyGaveUpInTheWidgetBeforeItWasBack)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    service.troubles = {{.silent = true}};
    // The repair is under way when the tunnel is lost with the uplink. The switch in the widget
    // thus meets a VPN that is already down, and the wish to have it off is all that can hold the
    // repair back.
    start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    pass(0.5s);
    setUplink(false);
    world.vpn.killExtension();
    pass(0.5s);
    ASSERT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    switchInWidget(false);
    setUplink(true);
    pass(100s, 1s);
    EXPECT_TRUE(events("bundle_active").isEmpty());
    expectNothingLeft();
}

TEST_F(Channel, TriedInVainGivesThePersonsOwnTunnelBackUnlessTheySwitchedOff)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    // The tunnel that is given back must lead to the same node as before, so the node is
    // remembered ahead of the first case.
    const auto node = vpn().lastAppliedZuriruHost();
    service.troubles = {{.silent = true}};
    hangChannel();
    const auto repair = []() -> Task<> { co_await VPNRepairService::run(VPNRepairService::RepairSource::settings); };
    const auto signIn = []() -> Task<> {
        APIClient::shared().clearAuthToken();
        co_await AuthPreflight::prepare();
    };
    const auto signInQuietly = []() -> Task<> { co_await RestrictedAreaBootstrap::raiseServiceChannel(30s); };
    struct Case {
        std::function<Task<>()> seek;
        enum { goesOn, cancels, switchesOff } person;
    };
    // Each round begins with the person's tunnel up and leaves it up for the next. The case that
    // switches off ends with the VPN down and therefore has to come last.
    for (const auto &[seek, person] :
         {Case{repair, Case::goesOn}, Case{signIn, Case::goesOn}, Case{signIn, Case::cancels},
          Case{signInQuietly, Case::goesOn}, Case{signInQuietly, Case::cancels}, Case{repair, Case::switchesOff}}) {
        pass(31s, 1s);
        ASSERT_TRUE(isUpOnPersonal());
        const auto seeking = start(seek());
        // The flag turns true at the channel's start. It is false before, as the last start, that
        // of the person's tunnel, has cleared it in hangChannel()'s hook.
        ASSERT_TRUE(passUntil([&] { return world.vpn.holdsStarts; }));
        pass(3s);
        if (person == Case::cancels)
            seeking.cancel();
        if (person == Case::switchesOff) {
            vpn().disconnect(true);
            pass(100s, 1s);
            expectNothingLeft();
            continue;
        }
        // A seeker that goes on must first use up its attempt, which is 30 s for signInQuietly, so
        // it gets 40 s. After a cancellation the tunnel has to be back within 20 s, sooner than
        // the 27 s or so that such an attempt would still have run.
        ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }, person == Case::cancels ? 20s : 40s));
        EXPECT_EQ(vpn().lastAppliedZuriruHost(), node);
        ASSERT_TRUE(passUntil([&] { return seeking.isDone(); }));
        // Asked again once the seeker is done, because its end must not take down what has just
        // been given back. On-demand has to be on again as well.
        EXPECT_TRUE(isUpOnPersonal() && world.vpn.profiles().first().isOnDemandEnabled);
    }
}

TEST_F(Channel, TriedInVainRaisesNothingForWhoHasJustSwitchedOff)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    service.troubles = {{.silent = true}};
    hangChannel();
    // Holds the person's tunnel on its way down while the channel is sought. It is not yet
    // disconnected at that moment, but must not be taken for one that has to be given back
    // afterwards.
    world.vpn.holdsStops = true;
    vpn().disconnect(true);
    ASSERT_EQ(status(), VPNStatus::disconnecting);
    const auto seeking = start(RestrictedAreaBootstrap::raiseServiceChannel(10s));
    pass(0.5s);
    world.vpn.holdsStops = false;
    world.vpn.finishStop();
    ASSERT_TRUE(passUntil([&] { return seeking.isDone(); }));
    pass(20s);
    expectNothingLeft();
}

TEST_F(Channel, TriedInVainGoesOnWithAConnectThatWasOnItsWay)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    vpn().disconnect(true);
    pass(5s);
    service.troubles = {{.silent = true}};
    bool isOnChannel = false;
    // Three starts are told apart. The person's first finds isOnChannel false and hangs; the
    // channel's sets it and hangs too; the next one of the person's finds it true and rises. The
    // last is the one the test waits for.
    world.vpn.onStart = [&, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        isOnChannel |= isServiceAccountConfig(start.profile.configuration["config"]);
        // The person's own hangs only until the channel has taken its place.
        world.vpn.holdsStarts = !isOnChannel || isServiceAccountConfig(start.profile.configuration["config"]);
        co_await rise(start);
    };
    (void)press();
    pass(2s);
    start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    ASSERT_TRUE(passUntil([&] { return isOnChannel; }));
    EXPECT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 60s));
}

TEST_F(Channel, TriedInVainForWhoHadTheVPNOffLeavesItOff)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    service.troubles = {{.silent = true}};
    // The first time, it is still on its way down.
    vpn().disconnect(true);
    for (const bool rises : {true, false}) {
        world.vpn.onStart = [this, rises, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
            world.vpn.holdsStarts = !rises || isServiceAccountConfig(start.profile.configuration["config"]);
            co_await rise(start);
        };
        EXPECT_EQ(finish(VPNRepairService::run(VPNRepairService::RepairSource::settings)),
                  VPNRepairService::RepairOutcome::failedToConnect);
        // Counted after the repair has ended, so its own attempts are left out. What matters is
        // that nothing follows them within 100 s.
        const auto starts = world.vpn.starts.size();
        pass(100s, 1s);
        EXPECT_EQ(world.vpn.starts.size(), starts) << rises;
        expectNothingLeft();
    }
}

TEST_F(Channel, TriedInVainLeavesOnWhatTheWidgetHasSwitchedOnMeanwhile)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    vpn().disconnect(true);
    pass(5s);
    service.troubles = {{.silent = true}};
    hangChannel();
    // The search for an entry keeps the tunnel from rising at once.
    setUplink(false);
    const auto repair = start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    pass(1s);
    ASSERT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    // The switch comes while the repair is still running and no tunnel can rise. When the repair
    // later clears up after itself, it has to respect this newer wish.
    switchInWidget(true);
    pass(1s);
    setUplink(true);
    ASSERT_TRUE(passUntil([&] { return repair.isDone(); }));
    pass(20s);
    EXPECT_TRUE(isUpOnPersonal());
}

TEST_F(Channel, TriedInVainLeavesAConnectThatWaitsForTheNetwork)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    vpn().disconnect(true);
    pass(5s);
    service.troubles = {{.silent = true}};
    // Without a network the press is left waiting. The repair begins and fails in the meantime,
    // and its end must not call off the waiting connect.
    setNetwork(false);
    (void)press();
    pass(10s);
    finish(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    setNetwork(true);
    EXPECT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 30s));
}

TEST_F(Channel, TriedInVainForOneAccountLeavesTheNextOnesConnectAlone)
{
    storeSignedInUser({.id = 1});
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    service.troubles = {{.silent = true}};
    world.vpn.holdsStarts = true;
    start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    ASSERT_TRUE(passUntil([&] { return vpn().isOnServiceChannel(); }));

    // The new user is stored before the switch is announced, so that whoever hears of it already
    // finds the second account.
    storeSignedInUser({.id = 2});
    post(AccountIdentitySwitched{});
    settle();
    world.vpn.holdsStarts = false;
    setNetwork(false);
    (void)press();
    // Gives the first account's attempt time to run out while the second one's connect waits for
    // the network. The late end of the former must not touch the latter.
    pass(60s, 1s);
    service.troubles = {};
    setNetwork(true);
    EXPECT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 30s));
}

TEST_F(Channel, ThatFallsGivesThePersonsOwnTunnelBackUnlessTheySwitchedOff)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    service.troubles = {{.silent = true}};
    // The round that switches off comes second, since it leaves the VPN down and each round begins
    // with the person's tunnel up.
    for (const bool switchesOff : {false, true}) {
        pass(31s, 1s);
        ASSERT_TRUE(isUpOnPersonal());
        APIClient::shared().clearAuthToken();
        finish(AuthPreflight::prepare());
        ASSERT_TRUE(isUpOnChannel());
        // The code is still on its way to the person's mailbox.
        pass(20s, 1s);
        if (switchesOff)
            vpn().disconnect(true);
        else
            world.vpn.drop();
        // After a drop the wait ends as soon as the tunnel is back. After the switch it has to run
        // through its 40 s in vain, which is why the result is compared with !switchesOff.
        EXPECT_EQ(passUntil([&] { return isUpOnPersonal(); }, 40s), !switchesOff);
    }
    expectNothingLeft();
}

TEST_F(Channel, TriedInVainLeavesATunnelAloneThatThePersonHasRaisedMeanwhile)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    pass(31s, 1s);
    service.troubles = {{.silent = true}};
    hangChannel();
    start(VPNRepairService::run(VPNRepairService::RepairSource::settings));
    ASSERT_TRUE(passUntil([&] { return world.vpn.holdsStarts; }));
    // Holds the stop with which the channel is given up, so that the press falls into the time
    // between the vain attempt and the return of the person's tunnel.
    world.vpn.holdsStops = true;
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::disconnecting; }));
    (void)press();
    pass(0.5s);
    world.vpn.holdsStops = false;
    world.vpn.finishStop();
    ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }));
    // The press has already brought the tunnel up. A giving back that came late would start it
    // once more, which would show as a fall.
    expectNoFall();
}

TEST_F(Channel, ThatFallsWithTheNetworkLeavesTheWishToWhoeverRunsWhenThatIsBack)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    pass(31s, 1s);
    service.troubles = {{.silent = true}};
    APIClient::shared().clearAuthToken();
    finish(AuthPreflight::prepare());
    ASSERT_TRUE(isUpOnChannel());
    setNetwork(false);
    world.vpn.drop();
    pass(20s, 1s);
    // The wish must outlast the fall in both places, the desired state and the on-demand flag of
    // the profile, although nothing can rise without a network.
    EXPECT_EQ(DesiredState::get(), true);
    EXPECT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);
    setNetwork(true);
    EXPECT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 20s));
}

TEST_F(Channel, CalledOffAfterItsFallItLeavesThePersonsTunnelAlone)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    pass(31s, 1s);
    service.troubles = {{.silent = true}};
    const auto raising = start(controller.runConnect(30, true, {RestrictedRegionReason::subscriptionRecovery}));
    ASSERT_TRUE(passUntil([&] { return isUpOnChannel(); }));
    pass(3s);
    world.vpn.drop();
    ASSERT_TRUE(passUntil([&] { return isUpOnPersonal(); }, 10s));
    // The person's tunnel is back while the attempt is still running. Cancelling it now must end
    // the attempt alone, for the channel that it raised is no longer there.
    ASSERT_FALSE(raising.isDone());
    raising.cancel();
    expectNoFall();
}

TEST_F(Channel, IsKnownByItsMarksAfterARestartThoughTheFileHasMovedOn)
{
    ASSERT_TRUE(connect());
    // Marks of a channel that was raised 301 s ago, one second past its five minutes, while the
    // tunnel runs on the person's entry. Rehydrating has to believe the marks, find the deadline
    // missed and start the person's tunnel, the second start after that of connect().
    ServiceChannelMarks::update([&](auto &marks) { marks = {true, world.clock.now() - 301, "earlier"}; });
    vpn().channel().rehydrateServiceChannelState();
    EXPECT_TRUE(vpn().channel().isOnBundledServiceAccount());
    ASSERT_TRUE(passUntil([&] { return world.vpn.starts.size() == 2 && isUpOnPersonal(); }, 10s));
    EXPECT_EQ(events("bundle_closed").last().reason, "bundle_deadline");
    EXPECT_EQ(events("bundle_closed").last().context["sid"].toString(), "earlier");
}

TEST_F(Channel, ASwitchOffEndsItAtAnyMoment)
{
    service.troubles = {{.path = "/vpn/config", .delay = 1}};
    // The ten moments lie 0.25 s apart, from 0 s to 2.25 s, and thus meet the raising, the delayed
    // fetch and the exchange at different points.
    for (int moment = 0; moment < 10; ++moment) {
        vpn().erasePersonalState();
        pass(5s, 1s);
        start([&]() -> Task<> {
            if (!co_await RestrictedAreaBootstrap::raiseServiceChannel(30s))
                co_return;
            // Lifts the pause between two fetches, so that the run begins its fetch at once and
            // the switch can fall into it.
            vpn().channel().insurance.clearFetchCooldown();
            co_await vpn().channel().insurance.run();
        });
        pass(moment * 0.25s);
        vpn().disconnect(true);
        drain();
        const auto starts = world.vpn.starts.size();
        // Longer than the channel's five minutes, so a deadline or a retry that had survived the
        // switch would come due within it.
        pass(400s, 10s);
        ASSERT_EQ(world.vpn.starts.size(), starts) << moment;
        expectNothingLeft();
    }
}

TEST_F(Channel, TheGateClosesAsAnInstallationGetsItsAccount)
{
    // Asks the gate first and then reads the reason it has recorded. A leading plus stands for
    // permission, so "has_session" alone is a refusal.
    const auto decide = [&](Purpose purpose) {
        return ServiceChannelGate::allows(purpose) ? "+" + lastDecision() : lastDecision();
    };
    EXPECT_EQ(decide(Purpose::registration), "+no_account_yet");
    Defaults::standard().set("hasCompletedMacInitSetup", true);
    EXPECT_EQ(decide(Purpose::connectFallback), "has_session");
    ServiceChannelGate::recordAccountEstablished();
    EXPECT_EQ(decide(Purpose::connectFallback), "account_on_record");
    EXPECT_EQ(decide(Purpose::signIn), "has_session");

    EXPECT_FALSE(finish(ServiceChannelGate::allowsForSession()));
    // After allowsForSession() the repair button is let through for less than 120 s: at 119 s it
    // still is, one second later the session closes the gate again.
    world.advance(119s);
    EXPECT_EQ(decide(Purpose::repairButton), "+session_personal_exhausted");
    world.advance(1s);
    EXPECT_EQ(decide(Purpose::repairButton), "has_session");

    signOut();
    EXPECT_EQ(decide(Purpose::signIn), "+human_stuck_with_account");
    ServiceChannelGate::clearAccountRecord();
    EXPECT_EQ(decide(Purpose::restrictedAreaInit), "+no_account_yet");
    // Without a service account there is no channel to open, so this reason goes before those of
    // the account and the session.
    Program::shared().settings.remove("ServiceAccount");
    EXPECT_EQ(decide(Purpose::signIn), "brand-no-service-channel");
}

TEST_F(Channel, ALostConfigurationOpensTheGateThreeTimesADay)
{
    const auto allows = [](URLError::Code code) {
        return ServiceChannelGate::allowsConfigLost(
            std::make_exception_ptr(APIError::networkError(std::make_exception_ptr(URLError(code)))));
    };
    // When the device itself is offline, the channel could not rise either, so this error does not
    // open the gate.
    EXPECT_FALSE(allows(URLError::NotConnectedToInternet));
    EXPECT_EQ(lastDecision(), "config_lost_not_unreachable");
    // All of these are answers, which means that the service was reached. A channel would get the
    // same ones.
    for (const auto &answer :
         {APIError::httpError(503), APIError::serverError(429, {}), APIError::serverError(404, {}, "NO_PLAN"),
          APIError::deviceLimitReached(5, 6), APIError(APIError::InvalidResponse)})
        EXPECT_FALSE(ServiceChannelGate::allowsConfigLost(std::make_exception_ptr(answer))) << answer.what();
    // The waits add up. At 0 s, 900 s and 1800 s the gate opens; 899 s is too soon after the first
    // time, as 900 s must lie between two. At 2700 s the spacing is kept but three have been used
    // up. The last wait leads to exactly 24 h, when the first no longer counts.
    for (const auto &[wait, isAllowed] :
         {std::pair{0s, true}, {899s, false}, {1s, true}, {900s, true}, {900s, false}, {24h - 2700s, true}}) {
        world.clock.jump(wait);
        EXPECT_EQ(allows(URLError::TimedOut), isAllowed) << wait.count();
    }
}

TEST_F(Channel, ThePreflightTakesTheFirstWayThatReachesTheService)
{
    using Verdict = AuthPreflight::Verdict;
    signOut();
    EXPECT_EQ(finish(AuthPreflight::prepare()), Verdict::ready);
    setNetwork(false);
    // Nothing may be started in this case, nor was anything needed before, which is why the starts
    // are still empty.
    EXPECT_EQ(finish(AuthPreflight::prepare()), Verdict::noNetwork);
    EXPECT_TRUE(world.vpn.starts.isEmpty());

    setNetwork(true);
    block();
    world.vpn.holdsStarts = true;
    EXPECT_EQ(finish(AuthPreflight::prepare()), Verdict::neither);
    EXPECT_EQ(controller.phase(), Phase::idle);
    pass(60s, 1s);
    expectNothingLeft();

    world.vpn.holdsStarts = false;
    EXPECT_EQ(finish(AuthPreflight::prepare()), Verdict::ready);
    EXPECT_TRUE(isUpOnChannel());
}

TEST_F(Channel, IsTriedAgainAtOnceWhenItsFirstStartFails)
{
    signOut();
    reachesCanaries = false;
    // A filter that refuses the configuration at once leaves time for another attempt.
    const auto blocking = vpn().status.observe([this](const VPNStatus &status) {
        const QList<Trouble> filter{{.path = "/vpn/config", .status = 403}, {.silent = true}};
        service.troubles = status == VPNStatus::connected ? QList<Trouble>() : filter;
    });
    settle();
    // The list holds one failure, so the first start is refused and the second goes through.
    world.vpn.failingStarts = {VPNError(VPNError::connectionFailed, "Refused")};
    EXPECT_EQ(finish(AuthPreflight::prepare()), AuthPreflight::Verdict::ready);
    EXPECT_TRUE(isUpOnChannel());
}

TEST_F(Channel, ThePersonsOwnTunnelSparesIt)
{
    ASSERT_TRUE(connect());
    storePersonalConfig(appGroupZuriruConfig());
    vpn().disconnect(true);
    block();
    // The preflight raises the person's own tunnel first. Since block() lets the service answer
    // through any connected tunnel, that is enough, and the gate is left closed.
    EXPECT_EQ(finish(AuthPreflight::prepare()), AuthPreflight::Verdict::ready);
    EXPECT_EQ(lastDecision(), "has_session_personal_zuriru");
    EXPECT_TRUE(events("bundle_active").isEmpty());
}

TEST_F(Channel, ASecondStartGetsTheFirstOnesAnswerAndOnlyTheFirstCanCancel)
{
    signOut();
    const auto run = [&] { return start(controller.runConnect(30, true, {})); };
    world.vpn.holdsStarts = true;
    auto first = run(), second = run();
    pass(3s);
    // The second call has joined the first, so cancelling the first ends both with the same
    // answer.
    first.cancel();
    pass(5s);
    EXPECT_FALSE(first.result() || second.result());
    EXPECT_EQ(controller.phase(), Phase::idle);
    expectNothingLeft();

    first = run();
    second = run();
    const auto third = run();
    pass(3s);
    // The third has merely joined, and its cancellation must leave the attempt running for the
    // others. After the start is finished, the phase shows that the sign-in is to be tried again.
    third.cancel();
    world.vpn.finishStart();
    pass(2s);
    EXPECT_TRUE(first.result() && second.result());
    EXPECT_EQ(controller.phase(), Phase::retryingAuth);
    controller.authRetryFailed();
    EXPECT_EQ(controller.phase(), Phase::failed);
}

TEST_F(Channel, TheRepairSignsInThroughItUnlessThePersonSignedOut)
{
    using Repair = VPNRepairService;
    signOut();
    KeychainHelper::shared().deleteUserInfo();
    block();
    EXPECT_EQ(finish(Repair::run(Repair::RepairSource::settings)), Repair::RepairOutcome::failedToConnect);
    EXPECT_FALSE(APIClient::shared().hasAuthToken());

    // Nothing else is changed between the two repairs, so the mark alone decides whether a repair
    // may sign in on its own.
    ServiceChannelGate::markSignedOutDeliberately(false);
    EXPECT_EQ(finish(Repair::run(Repair::RepairSource::settings)), Repair::RepairOutcome::success);
    EXPECT_TRUE(KeychainHelper::shared().getUserInfo());
    EXPECT_TRUE(isUpOnPersonal());
}

TEST_F(Channel, ARepairAfterWhichThePersonsTunnelDoesntRiseHasFailed)
{
    using Repair = VPNRepairService;
    APIClient::shared().clearAuthToken();
    KeychainHelper::shared().deleteUserInfo();
    block();
    // Replaces the hook instead of wrapping it: the channel's start simply returns, and each other
    // one is refused.
    world.vpn.onStart = [](TestVPN::Start start) -> Task<> {
        if (!isServiceAccountConfig(start.profile.configuration["config"]))
            throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    EXPECT_EQ(finish(Repair::run(Repair::RepairSource::settings)), Repair::RepairOutcome::failedToConnect);
    // The sign-in through the channel did succeed and is kept, although the repair as a whole
    // counts as failed.
    EXPECT_TRUE(KeychainHelper::shared().getUserInfo());
}

TEST_F(Channel, WithoutItARepairNeedsTheServiceAndTwoAtOnceAreOne)
{
    using Repair = VPNRepairService;
    Program::shared().settings.remove("ServiceAccount");
    service.troubles = {{.silent = true}};
    EXPECT_EQ(finish(Repair::run(Repair::RepairSource::settings)), Repair::RepairOutcome::failedToConnect);

    service.troubles.clear();
    // The first repair has shown how many decisions one run records. Two runs at once may add that
    // number once, not twice, hence the double in total: with 1 for a run, 2 and not 3.
    const auto decisionsOfOne = events("k3_suppressed_returning_user").size();
    const auto first = start(Repair::run(Repair::RepairSource::settings));
    EXPECT_EQ(finish(Repair::run(Repair::RepairSource::configsFallback)), Repair::RepairOutcome::success);
    EXPECT_EQ(first.result(), Repair::RepairOutcome::success);
    EXPECT_EQ(events("k3_suppressed_returning_user").size(), 2 * decisionsOfOne);
}

TEST_F(Channel, AHangingAttemptIsCutWhereTheOpenInternetIsOutOfReach)
{
    auto &detector = RestrictedNetworkDetector::shared();
    reachesCanaries = false;
    // Leaves the question for permission open. The 50 s until it is answered must not count as
    // hanging, so at 19 s after the answer the network is not yet called restricted.
    world.vpn.permission.reset();
    world.vpn.holdsStarts = true;
    (void)press();
    pass(50s, 1s);
    world.vpn.answer(true);
    pass(19s, 1s);
    EXPECT_FALSE(detector.restrictedDetected.get());

    ASSERT_TRUE(passUntil([&] { return detector.restrictedDetected.get(); }, 20s));
    pass(60s, 1s);
    EXPECT_EQ(events("connect_series").last().reason, "restricted_network");
    EXPECT_EQ(TestNotifications::shared().shown.value(0).id, "vpn_network_restricted");
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    // The notification has already told the person what is wrong, so the sheet for a failed
    // connect stays away.
    EXPECT_FALSE(vpn().showConnectFailedSheet.get());

    // The open internet is still out of reach here. A tunnel that rises is enough to take the
    // finding back.
    world.vpn.holdsStarts = false;
    ASSERT_TRUE(connect());
    EXPECT_FALSE(detector.restrictedDetected.get());
}

} // namespace
