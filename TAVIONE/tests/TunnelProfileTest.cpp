/*
 * Checks how the application takes over, creates, arms and disarms the system's VPN profile,
 * against the simulated VPN service in world.vpn. The tests lay out profiles, the stored wish or
 * failures there and then let the application react through vpn(), press() or connect(). Time is
 * simulated too, and moves with pass() and world.advance(). Armed means that isOnDemandEnabled is
 * set in the profile, so the system may raise the tunnel without the application.
 */
#include "TAVIONE/connection/profile/TunnelProfile.h"

#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNConnectionClock.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class TunnelProfileTest : public ConnectionTest {
protected:
    // Puts a profile into the system as an earlier run might have left it. It excludes local
    // networks, which the takeover at launch is expected to change.
    VPNProfile leave(const QString &name, bool isArmed = false)
    {
        return world.vpn.add({.name = name,
                              .serverAddress = BrandConfig::current().vpnServerLabel(),
                              .provider = BrandConfig::current().zuriruBundleID,
                              .configuration = {{"protocol", "trusttunnel"}},
                              .isOnDemandEnabled = isArmed,
                              .excludeLocalNetworks = true});
    }
    // Looks at the first profile alone, and needs one to exist.
    bool isArmed() { return world.vpn.profiles().first().isOnDemandEnabled; }

    const VPNError unavailable{VPNError::serviceUnavailable, "The VPN service doesn't answer"};
};

} // namespace

TEST_F(TunnelProfileTest, TheLaunchKeepsTheOneProfileThatIsUpAndTakesOverItsTunnel)
{
    world.vpn.add({.name = "stub"});
    leave("first");
    // Of the three profiles this one is up, so it must survive with its id, while its name and its
    // local network setting are brought up to date.
    const auto running = leave("old name", true);
    DesiredState::set(true, "widget");
    world.vpn.raise(running);
    settle();

    EXPECT_EQ(status(), VPNStatus::connected);
    const auto profiles = world.vpn.profiles();
    ASSERT_EQ(profiles.size(), 1);
    EXPECT_EQ(profiles.first().id(), running.id());
    EXPECT_EQ(profiles.first().name, "TaviLink");
    EXPECT_FALSE(profiles.first().excludeLocalNetworks);
    EXPECT_TRUE(isArmed());
    pass(2s);
    const auto &duration = VPNConnectionClock::shared().duration;
    EXPECT_EQ(duration.get(), 2s);
    // As at a change of the network.
    for (const bool isReasserting : {true, false}) {
        // The clock runs on through a reassertion: 2s before it, 1s while it lasts and 1s after it
        // make 4s.
        world.vpn.setReasserting(isReasserting);
        pass(1s);
    }
    EXPECT_EQ(duration.get(), 4s);
    vpn().recovery().drops.abandonTunnel("no good");
    EXPECT_EQ(duration.get(), 0s);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));

    switchInWidget(false);
    EXPECT_TRUE(passUntilShown(VPNStatus::disconnected, 0s));
    EXPECT_EQ(duration.get(), 0s);
}

TEST_F(TunnelProfileTest, TheLaunchDisarmsAChannelThatWouldRiseWithoutTheApplication)
{
    leave("TaviLink", true);
    DesiredState::set(true, "widget");
    // The mark has to be set before vpn() is called, since the launch decides by it whether the
    // profile may stay armed.
    ServiceChannelMarks::update([](auto &marks) { marks.active = true; });
    settle();
    ASSERT_EQ(world.vpn.status(), TunnelStatus::connected);

    vpn();
    EXPECT_EQ(events("ondemand_disarmed").value(0).reason, "pointed_at_service_channel");
    EXPECT_FALSE(isArmed());
}

TEST_F(TunnelProfileTest, TheLaunchLeavesATunnelArmedThatPausesBetweenTwoTries)
{
    DesiredState::set(true, "widget");
    // Three failures use up the starts of the first 4s, so the launch meets a tunnel that is down
    // but still armed. Nobody presses here, so the later connection shows that the tries went on.
    world.vpn.failingStarts.fill(unavailable, 3);
    leave("TaviLink", true);
    world.advance(4s);
    ASSERT_EQ(world.vpn.starts.size(), 3);
    vpn();
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 10s));
}

TEST_F(TunnelProfileTest, NoProfileIsMadeBlindly)
{
    leave("TaviLink");
    // While the profiles can't be listed, nobody knows whether one exists. The press has to fail
    // with the service's error instead of adding a second profile or blaming the permission.
    world.vpn.failingCalls["loadAll"] = unavailable;
    await(vpn().waitForVPNManagerReady());
    EXPECT_THROW(await(press()), VPNError);
    EXPECT_FALSE(await(vpn().ensureVPNConfiguration()));
    EXPECT_EQ(vpn().status.get(), VPNStatus(VPNStatus::error, localized("vpn_service_unavailable")));
    EXPECT_FALSE(vpn().permissionDenied);
    await(vpn().reportPermissionPoll());
    EXPECT_EQ(events("vpn_permission").last().result, "unknown");

    world.vpn.failingCalls.clear();
    EXPECT_TRUE(connect());
    EXPECT_EQ(world.vpn.profiles().size(), 1);
    EXPECT_EQ(world.vpn.questions, 0);
}

TEST_F(TunnelProfileTest, ARefusalIsShownAndNotAskedAgainUntilThePersonPresses)
{
    world.vpn.permission = false;
    EXPECT_THROW(await(press()), VPNManagerError);
    pass(60s);
    // The minute that passed brought no second question.
    EXPECT_EQ(world.vpn.questions, 1);
    EXPECT_EQ(vpn().status.get(), VPNStatus(VPNStatus::error, localized("vpn_permission_denied_message")));
    EXPECT_TRUE(vpn().permissionDenied && vpn().requiresVPNPermission && vpn().showPermissionMissingNotice);
    EXPECT_FALSE(vpn().isRequestingVPNPermission);
    EXPECT_EQ(events("vpn_permission").last().detail, "NEVPNError.5");
    EXPECT_EQ(service.asked("/analytics/vpn-failure"), 1);

    world.vpn.permission = true;
    EXPECT_TRUE(connect());
    EXPECT_FALSE(vpn().permissionDenied || vpn().requiresVPNPermission);
}

TEST_F(TunnelProfileTest, AllWhoWaitShareOneQuestionHoweverLongThePersonTakes)
{
    // Without a value the question stays open until answer() is called, so both callers wait on it
    // for 300s.
    world.vpn.permission.reset();
    const auto connecting = press();
    const auto button = start(vpn().ensureVPNConfiguration());
    pass(300s, 5s);
    EXPECT_TRUE(vpn().isRequestingVPNPermission);
    world.vpn.answer(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_TRUE(await(button));
    EXPECT_EQ(world.vpn.questions, 1);
    EXPECT_EQ(world.vpn.profiles().size(), 1);
}

TEST_F(TunnelProfileTest, TheSystemNeverAsksBeforeTheExplanation)
{
    PermissionExplainer explainer;
    // Nothing is installed yet that could show the explanation, so the wait gives up within 5s and
    // reports false.
    auto waiting = start(explainer.awaitExplainer());
    world.advance(5s);
    EXPECT_FALSE(await(waiting));

    int shown = 0, abandoned = 0;
    Promise<> passed;
    waiting = start(explainer.awaitExplainer());
    world.advance(2s);
    explainer.install({[&]() -> Task<> {
                           ++shown;
                           co_await Promise<>(passed);
                       },
                       [&] { ++abandoned; }});
    const auto second = start(explainer.awaitExplainer());
    world.advance(120s);
    // The explanation was shown once for both callers, and neither may go on to the system's
    // question while it is unfinished.
    EXPECT_FALSE(await(waiting) || await(second));
    EXPECT_EQ(shown, 1);
    EXPECT_GT(abandoned, 0);

    passed.finish();
    EXPECT_TRUE(await(explainer.awaitExplainer()));
    leave("TaviLink");
    EXPECT_TRUE(await(explainer.awaitExplainer()));
    // The last two calls together raise the count from 1 to 2, so one of them passed without
    // showing anything.
    EXPECT_EQ(shown, 2);
}

TEST_F(TunnelProfileTest, AProfileThatSomebodyRemovedIsMadeAnew)
{
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    await(world.vpn.remove(world.vpn.profiles().first()));
    pass(5s);
    EXPECT_TRUE(connect());
}

TEST_F(TunnelProfileTest, OnDemandFollowsTheWishWhateverOvertakesWhat)
{
    ASSERT_TRUE(connect());
    EXPECT_TRUE(isArmed());
    EXPECT_EQ(OnDemandArmed::stored(), true);

    vpn().standDownVPN("test");
    // Arming follows standing down with no settle() between them. The wish decides, not the order
    // in which the two changes reach the system.
    vpn().profile().onDemand.armOnDemand();
    settle();
    EXPECT_FALSE(isArmed());
    EXPECT_EQ(OnDemandArmed::stored(), false);
    EXPECT_EQ(DesiredState::setter(), "app:standDownVPN(reason:)");
    EXPECT_EQ(world.vpn.status(), TunnelStatus::connected);

    // After disconnect(false) a failed switch may restore the wish to be connected; after
    // disconnect(true) below it may not.
    vpn().disconnect(false);
    vpn().profile().onDemand.restoreDesiredStateAfterFailedSwitch();
    settle();
    EXPECT_TRUE(isArmed());

    vpn().profile().onDemand.restoreDesiredStateAfterFailedSwitch();
    vpn().disconnect(true);
    vpn().profile().onDemand.restoreDesiredStateAfterFailedSwitch();
    // Two minutes give a late restore the time to arm the profile or raise the tunnel, if either
    // call around disconnect(true) still could.
    pass(120s, 5s);
    EXPECT_FALSE(isArmed());
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
}

TEST_F(TunnelProfileTest, OnDemandFollowsTheSwitchForDroppedConnections)
{
    ASSERT_TRUE(connect());
    vpn().setAutoReconnectEnabled(false);
    settle();
    EXPECT_FALSE(isArmed() || ReconnectSwitch::isOn());
    // A reconnect starts the tunnel anew, which must not arm the profile while the switch is off.
    ASSERT_TRUE(outcome(vpn().flow().reconnect("test")) && passUntilShown(VPNStatus::connected));
    EXPECT_FALSE(isArmed());
    vpn().setAutoReconnectEnabled(true);
    settle();
    EXPECT_TRUE(isArmed() && ReconnectSwitch::isOn());

    vpn().setAutoReconnectEnabled(false);
    world.vpn.failingCalls["start"] = unavailable;
    EXPECT_FALSE(outcome(vpn().flow().reconnect("test")));
    settle();
    EXPECT_FALSE(isArmed());
}

TEST_F(TunnelProfileTest, TheTunnelsRequestToDisarmHoldsOnlyWhileItIsDown)
{
    ASSERT_TRUE(connect());
    LivenessGiveUp::askToDisarm();
    // The tunnel is up when the application becomes active, so the request is out of date: it is
    // dropped and the profile stays armed.
    post(AppDidBecomeActive{});
    settle();
    EXPECT_TRUE(isArmed());
    EXPECT_FALSE(LivenessGiveUp::disarmAskedAt());

    vpn().setAutoReconnectEnabled(false);
    world.vpn.lower();
    LivenessGiveUp::askToDisarm();
    settle();
    post(AppDidBecomeActive{});
    settle();
    EXPECT_FALSE(isArmed());
}

TEST_F(TunnelProfileTest, TheBypassIsInForceOnlyWhenTheTunnelSaysSo)
{
    ASSERT_TRUE(connect());
    // Just the JSON value true counts. A string in its place or a missing reply means that the
    // bypass isn't in force.
    const std::pair<std::optional<QByteArray>, bool> cases[]{
        {R"({"applied": true, "count": 12})", true}, {R"({"applied": "yes"})", false}, {"", false}, {{}, false}};
    for (const auto &[reply, isApplied] : cases) {
        world.vpn.onMessage = [reply](QByteArray) -> Task<std::optional<QByteArray>> { co_return reply; };
        EXPECT_EQ(await(vpn().profile().refreshBypassAppliedFromZuriru()), isApplied);
    }
    // Nobody finishes this promise, so the tunnel never replies and the query has to give up
    // within 3s.
    world.vpn.onMessage = [](QByteArray) -> Task<std::optional<QByteArray>> {
        co_return co_await Promise<QByteArray>();
    };
    const auto unanswered = start(vpn().profile().refreshBypassAppliedFromZuriru());
    world.advance(3s);
    EXPECT_FALSE(await(unanswered));
}
