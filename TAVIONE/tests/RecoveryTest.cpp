#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class RecoveryTest : public ConnectionTest {
protected:
    /// Leaves the stored entries behind, so that the next connect walks them.
    void connectOnce()
    {
        ASSERT_TRUE(connect());
        vpn().disconnect(true);
        pass(5s);
        world.vpn.starts.clear();
    }
    /// So that nobody but the application raises the tunnel.
    void connectUnarmed()
    {
        ASSERT_TRUE(connect());
        pass(1s);
        vpn().profile().disableOnDemand(true);
        settle();
        world.vpn.starts.clear();
    }
    void failAllStarts()
    {
        world.vpn.onStart = [](TestVPN::Start) -> Task<> {
            throw VPNError(VPNError::connectionFailed, "Refused");
            co_return;
        };
    }
    /// Nothing runs, nothing says "connecting", and nothing starts by itself.
    void expectRest()
    {
        const auto starts = world.vpn.starts.size();
        pass(300s, 5s);
        EXPECT_TRUE(vpn().displayStatus().isDown()) << testing::PrintToString(vpn().displayStatus());
        EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
        EXPECT_EQ(world.vpn.starts.size(), starts);
    }
    bool passUntilSheet(Seconds limit = 300s)
    {
        return passUntil([this] { return vpn().showConnectFailedSheet.get(); }, limit);
    }
};

} // namespace

TEST_F(RecoveryTest, FailedAttemptsGoOnUntilNoneIsLeftAndThePersonIsToldOnce)
{
    failAllStarts();
    press();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_GE(world.vpn.starts.size(), 3);
    EXPECT_TRUE(vpn().connectGaveUp);
    expectRest();
    ASSERT_EQ(events("connect_series").size(), 1);
    EXPECT_EQ(events("connect_series").first().result, "failed");
    EXPECT_EQ(events("connect_notice_shown").size(), 1);

    world.vpn.onStart = {};
    EXPECT_TRUE(connect());
    EXPECT_FALSE(vpn().connectGaveUp || vpn().showConnectFailedSheet);
}

TEST_F(RecoveryTest, AHangingEntryGetsASecondTryThenTheNextAndAMinuteIsEnough)
{
    connectOnce();
    world.vpn.holdsStarts = true;
    press();
    ASSERT_TRUE(passUntil([this] { return events("connect_stuck").size() == 1; }, 15s));
    EXPECT_EQ(events("connect_stuck").first().context["retry"], "same_direct");
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    ASSERT_TRUE(passUntil([this] { return events("connect_stuck").size() == 2; }, 15s));
    EXPECT_EQ(VPNEntries::shared().recentlyFailedAt().size(), 1);
    EXPECT_EQ(shown(), VPNStatus::connecting);

    ASSERT_TRUE(passUntilSheet(90s));
    EXPECT_EQ(events("connect_stuck").last().result, "burst_end");
    EXPECT_EQ(events("connect_series").last().result, "ceiling");
    expectRest();
}

TEST_F(RecoveryTest, AStartThatCanNeverSucceedIsNotRepeatedAndBlamesNoEntry)
{
    connectOnce();
    VPNError noEngine("ZuriruExt", -5, "No tunnel engine is installed");
    noEngine.isFinal = true;
    world.vpn.failingStarts = {noEngine};
    press();
    ASSERT_TRUE(passUntilShown(VPNStatus::error));
    expectRest();
    EXPECT_EQ(vpn().status->message, noEngine.text);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
}

TEST_F(RecoveryTest, WhoeverEndsAnAttemptOnPurposeEndsTheBurstAndBlamesNoEntry)
{
    connectOnce();
    world.vpn.holdsStarts = true;
    const std::function<void()> ends[]{[this] { vpn().disconnect(true); }, [this] { switchInWidget(false); },
                                       [] { post(AccountIdentitySwitched{}); }};
    for (const auto &end : ends) {
        press();
        ASSERT_TRUE(passUntil([this] { return world.vpn.status() == TunnelStatus::connecting; }));
        end();
        expectRest();
        EXPECT_FALSE(vpn().showConnectFailedSheet);
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    }
}

TEST_F(RecoveryTest, APressWithoutANetworkIsToldOnceAndMadeGoodWhenItReturns)
{
    setNetwork(false);
    press();
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(vpn().noInternetNoticeToken.get(), 1);
    EXPECT_FALSE(vpn().showConnectFailedSheet);
    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 4s));
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(RecoveryTest, AnAnswerOfTheServiceOverrulesASystemThatSeesNoNetwork)
{
    vpn();
    world.network.path = NetworkPath();
    press();
    for (int turns = 0; turns < 16; ++turns) {
        drain();
        world.advance(0.25s);
    }
    EXPECT_TRUE(logged("network is there"));
    EXPECT_EQ(vpn().noInternetNoticeToken.get(), 0);
}

TEST_F(RecoveryTest, AnAttemptCutForLackOfAPathComesBackWithTheNetwork)
{
    connectOnce();
    world.vpn.holdsStarts = true;
    press();
    ASSERT_TRUE(passUntil([this] { return world.vpn.status() == TunnelStatus::connecting; }));
    setNetwork(false);
    vpn().disconnect(false, "no_path");
    world.vpn.holdsStarts = false;
    pass(30s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, AShortDropIsMendedUnseen)
{
    connectUnarmed();
    QList<VPNStatus> seen;
    const auto watch = vpn().effectiveStatus.observe([&](const VPNStatus &status) { seen << status; });
    world.vpn.killExtension();
    settle();
    EXPECT_NE(status(), VPNStatus::connected);
    world.vpn.raise();
    pass(10s);
    EXPECT_EQ(status(), VPNStatus::connected);
    EXPECT_EQ(seen, QList<VPNStatus>{VPNStatus::connected});
}

TEST_F(RecoveryTest, ATunnelThatFallsWhileItReconnectsIsADropAndNoFailedAttempt)
{
    connectUnarmed();
    world.vpn.setReasserting(true);
    pass(1s);
    ASSERT_EQ(status(), VPNStatus::connecting);
    world.vpn.drop(VPNError(VPNError::connectionFailed, "Lost"));
    pass(30s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_FALSE(logged("connect failed"));
}

TEST_F(RecoveryTest, ADropThatCantBeMendedIsGivenUpAfterFiveAttempts)
{
    connectUnarmed();
    failAllStarts();
    world.vpn.killExtension();
    pass(30s);
    EXPECT_FALSE(vpn().showConnectFailedSheet);
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(world.vpn.starts.size(), 5);
    expectRest();
    EXPECT_EQ(events("bg_reconnect_failed").size(), 1);
    EXPECT_EQ(TestNotifications::shared().shown.value(0).id, "vpn_bg_reconnect_failed");
    EXPECT_EQ(log.lines().filter(R"("reason":"unexpected")").size(), 1);
    EXPECT_EQ(events("connect_notice_shown").last().reason, "reconnect_gave_up");

    // The person looks at it again.
    world.vpn.onStart = {};
    post(AppDidBecomeActive{});
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, NothingIsRaisedAgainstThePersonsSettingOrTheTunnelsVerdict)
{
    connectUnarmed();
    vpn().setAutoReconnectEnabled(false);
    world.vpn.killExtension();
    expectRest();
    EXPECT_FALSE(vpn().showConnectFailedSheet);

    vpn().setAutoReconnectEnabled(true);
    connectUnarmed();
    LivenessGiveUp::note();
    world.vpn.drop();
    expectRest();
    EXPECT_EQ(events("connect_notice_shown").value(0).reason, "liveness_gave_up");
}

TEST_F(RecoveryTest, AnotherVPNThatTakesOverIsLeftAlone)
{
    connectUnarmed();
    const QHostAddress theirs("10.8.0.2");
    world.network.all = {{.name = "wg0", .isTunnel = true, .isActive = true, .addresses = {theirs}}};
    world.network.sources = {theirs};
    world.vpn.drop();
    expectRest();
    EXPECT_EQ(DesiredState::get(), false);

    failAllStarts();
    press();
    ASSERT_TRUE(passUntil([this] { return vpn().foreignVPNNoticeToken == 1; }));
    EXPECT_FALSE(vpn().showConnectFailedSheet);
}

TEST_F(RecoveryTest, AMoveOfTheTunnelsOwnIsNeitherADropNorAnAttempt)
{
    connectUnarmed();
    PlannedTeardown::mark();
    world.vpn.drop();
    pass(19s);
    EXPECT_EQ(shown(), VPNStatus::connecting);
    EXPECT_TRUE(world.vpn.starts.isEmpty());
    world.vpn.raise();
    pass(30s);
    EXPECT_EQ(shown(), VPNStatus::connected);

    vpn().profile().disableOnDemand(true);
    settle();
    PlannedTeardown::mark();
    world.vpn.drop();
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_FALSE(logged("connect failed"));
}

TEST_F(RecoveryTest, AStopThatNeverEndsDoesntSayDisconnectingForEver)
{
    connectUnarmed();
    world.vpn.holdsStops = true;
    switchInWidget(false);
    pass(1s);
    ASSERT_EQ(shown(), VPNStatus::disconnecting);
    pass(10s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
}
