#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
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
    /// Connects on an entry, and waits until on-demand is armed.
    void connectAndRest()
    {
        connectOnce();
        ASSERT_TRUE(connect());
        pass(1s);
        ASSERT_TRUE(isArmed());
        world.vpn.starts.clear();
    }
    bool isArmed() { return world.vpn.profiles().first().isOnDemandEnabled; }
    static qsizetype notifications() { return TestNotifications::shared().shown.size(); }
    /// Lets the starts hang while the condition holds.
    void hangStarts(std::function<bool()> hangs)
    {
        world.vpn.onStart = [this, hangs, usual = world.vpn.onStart](TestVPN::Start start) -> Task<> {
            world.vpn.holdsStarts = hangs();
            if (!world.vpn.holdsStarts)
                co_await usual(start);
        };
    }
    /// Lets every tunnel fall by itself after a while, or its extension die, as long as the condition holds.
    void dropTunnels(Seconds life, std::function<bool()> falls = [] { return true; }, bool byDeath = false)
    {
        world.vpn.onStart = [=, this](TestVPN::Start start) -> Task<> {
            co_await usualStart_(start);
            if (falls())
                fall_ = Clock::shared().after(life, [=, this] {
                    byDeath ? world.vpn.killExtension() : world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
                });
        };
    }
    /// Puts another VPN in our way, or takes it out again.
    void setOtherVPN(bool isThere)
    {
        const QHostAddress theirs("10.8.0.2");
        const QList<NetworkInterface> device{
            {.name = "wg0", .isTunnel = true, .isActive = true, .addresses = {theirs}}};
        world.network.all = isThere ? device : QList<NetworkInterface>();
        world.network.sources = QList{isThere ? theirs : QHostAddress(QHostAddress::LocalHost)};
    }
    void failAllStarts(Seconds after = 0s)
    {
        world.vpn.onStart = [after](TestVPN::Start) -> Task<> {
            co_await sleep(after);
            throw VPNError(VPNError::connectionFailed, "Refused");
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

private:
    const std::function<Task<>(TestVPN::Start)> usualStart_ = world.vpn.onStart;
    Timer fall_;
};

} // namespace

TEST_F(RecoveryTest, FailedAttemptsGoOnUntilNoneIsLeftAndThePersonIsToldOnce)
{
    failAllStarts();
    MacWindowManager::shared().showMainWindow();
    press();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_GE(world.vpn.starts.size(), 3);
    EXPECT_TRUE(vpn().connectGaveUp);
    expectRest();
    ASSERT_EQ(events("connect_series").size(), 1);
    EXPECT_EQ(events("connect_series").first().result, "failed");
    EXPECT_EQ(events("connect_notice_shown").size(), 1);
    EXPECT_EQ(notifications(), 0);

    world.vpn.onStart = {};
    EXPECT_TRUE(connect());
    EXPECT_FALSE(vpn().connectGaveUp || vpn().showConnectFailedSheet);
}

TEST_F(RecoveryTest, AFailedPressNotifiesWhoHasTurnedAway)
{
    auto &windows = MacWindowManager::shared();
    failAllStarts();
    windows.panel().toggle({});
    press();
    pass(0.5s);
    windows.closePanel();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(notifications(), 1);

    // The panel's sheet can't be seen there.
    vpn().showConnectFailedSheet = false;
    windows.showServerPickerWindow();
    press();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(notifications(), 2);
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
    EXPECT_EQ(vpn().status->message, "No tunnel engine is installed");
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
}

TEST_F(RecoveryTest, ALockedAccountIsNotToldThatItsNetworkBlocksTheVPN)
{
    const auto usual = world.vpn.onStart;
    for (const bool hasEntries : {true, false}) {
        VPNEntries::shared().enabled = hasEntries;
        for (const bool hangs : {false, true}) {
            SCOPED_TRACE(formatted(u"%d %d", hasEntries, hangs).toStdString());
            connectOnce();
            service.troubles = {{.path = "/vpn/config", .status = 403, .code = "ACCOUNT_FROZEN"}};
            hangs ? void(world.vpn.holdsStarts = true) : failAllStarts();
            press();
            ASSERT_TRUE(passUntilShown(VPNStatus::error, 300s));
            expectRest();
            EXPECT_EQ(vpn().status->message, APIError(APIError::AccountNotAllowed).errorDescription());

            // It has been freed since, and the network blocks everything.
            service.troubles = {{.silent = true}};
            press();
            EXPECT_TRUE(passUntilSheet());
            service.troubles.clear();
            world.vpn.onStart = usual;
            world.vpn.holdsStarts = false;
        }
    }
}

TEST_F(RecoveryTest, NothingRaisesTheTunnelOfALockedAccountOnceThatWasTold)
{
    const auto usual = world.vpn.onStart;
    for (const bool hasEntries : {true, false}) {
        SCOPED_TRACE(hasEntries);
        VPNEntries::shared().enabled = hasEntries;
        connectAndRest();
        pass(31s, 1s);
        const auto before = notifications();
        service.troubles = {{.path = "/vpn/config", .status = 403, .code = "ACCOUNT_FROZEN"}};
        failAllStarts();
        world.vpn.drop();
        ASSERT_TRUE(passUntilShown(VPNStatus::error, 300s));
        expectRest();
        EXPECT_FALSE(isArmed());
        post(AppDidBecomeActive{});
        moveToOtherNetwork();
        expectRest();
        EXPECT_EQ(vpn().status->message, APIError(APIError::AccountNotAllowed).errorDescription());
        EXPECT_EQ(notifications(), before + 1);
        service.troubles.clear();
        world.vpn.onStart = usual;
    }
}

TEST_F(RecoveryTest, WhoHasChosenNoLocationFindsTheVPNWhereItWasBeforeAllFailed)
{
    const auto next = [] { return ConfigLink::parse(appGroupZuriruConfig())->host; };
    connectAndRest();
    pass(31s, 1s);
    const auto home = next();
    failAllStarts(1s);
    world.vpn.drop();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(next(), home);
    EXPECT_EQ(vpn().lastAppliedZuriruHost(), home) << "the panel names it";

    for (const bool isCalledOff : {false, true}) {
        press();
        ASSERT_TRUE(passUntil([&] { return next() != home; }));
        if (isCalledOff)
            vpn().disconnect(true);
        else
            ASSERT_TRUE(passUntilSheet());
        pass(5s);
        EXPECT_EQ(next(), home);
    }

    world.vpn.onStart = [home](TestVPN::Start start) -> Task<> {
        if (start.profile.configuration["config"].contains(home))
            throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    ASSERT_TRUE(connect());
    vpn().disconnect(true);
    pass(5s);
    const auto there = next();
    EXPECT_NE(there, home) << "where it has just worked is better";

    failAllStarts(1s);
    press();
    ASSERT_TRUE(passUntil([&] { return next() != there; }));
    service.catalogue.entries.entries.removeIf([&](const VPNEntry &entry) { return entry.name == there; });
    ASSERT_TRUE(passUntilSheet());
    EXPECT_NE(next(), there) << "the service has no such node any more";
}

TEST_F(RecoveryTest, ButThatOfAFriendsNodeComesBack)
{
    ASSERT_TRUE(connect());
    ASSERT_TRUE(outcome(press({.profileSubscriptionUrl = "trusttunnel://friend:secret@de-fra.localhost:443"})));
    pass(31s, 1s);
    service.troubles = {{.path = "/vpn/config", .status = 403, .code = "ACCOUNT_FROZEN"}};
    const auto usual = std::exchange(world.vpn.onStart, {});
    failAllStarts();
    world.vpn.drop();
    pass(10s);
    start(vpn().config().fetchVPNConfig("a page"));
    ASSERT_TRUE(passUntilSheet());
    world.vpn.onStart = usual;
    post(AppDidBecomeActive{});
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, APressThatJoinsTheServiceChannelsAttemptIsToldOfItsEnd)
{
    service.lendServiceAccount();
    service.troubles = {{.silent = true}};
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        co_await sleep(3s);
        throw VPNError(VPNError::connectionFailed, "Refused");
    };
    press(RestrictedAreaBootstrap::channelRequest());
    ASSERT_TRUE(passUntil(
        [this] { return vpn().recovery().burst.connectAttemptNumber == 2 && vpn().flow().isConnectCommitted(); }));
    press();
    EXPECT_TRUE(passUntilSheet());
    EXPECT_EQ(notifications(), 1);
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

TEST_F(RecoveryTest, AStartOfTheWidgetThatFailsMeanwhileChangesNothingOfThat)
{
    connectOnce();
    setNetwork(false);
    hangStarts([] { return NetworkWait::hasNoPath(); });
    switchInWidget(true);
    pass(0.25s);
    press();
    pass(11s);
    world.vpn.finishStart(VPNError(VPNError::connectionFailed, "Timed out"));
    pass(1s);
    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, EachNetworkOnTheWayMayTakeItsTime)
{
    connectOnce();
    setUplink(false);
    press();
    pass(6s);
    moveToOtherNetwork();
    pass(8s);
    setUplink(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 20s));
    EXPECT_FALSE(vpn().showConnectFailedSheet);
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
    pass(30s);
    world.vpn.holdsStarts = false;
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, AShortDropIsMendedUnseen)
{
    connectAndRest();
    pass(30s);
    QList<VPNStatus> seen;
    const auto watch = vpn().effectiveStatus.observe([&](const VPNStatus &status) { seen << status; });
    world.vpn.holdsStarts = true;
    world.vpn.killExtension();
    pass(1s);
    EXPECT_NE(status(), VPNStatus::connected);
    world.vpn.finishStart();
    pass(10s);
    EXPECT_EQ(status(), VPNStatus::connected);
    EXPECT_EQ(seen, QList<VPNStatus>{VPNStatus::connected});
}

TEST_F(RecoveryTest, ATunnelThatFallsWhileItReconnectsIsADropAndNoFailedAttempt)
{
    connectAndRest();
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
    connectAndRest();
    failAllStarts();
    world.vpn.killExtension();
    pass(30s);
    EXPECT_FALSE(vpn().showConnectFailedSheet);
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(log.lines().filter("Unexpected disconnect, attempting reconnect").size(), 5);
    expectRest();
    EXPECT_EQ(events("bg_reconnect_failed").size(), 1);
    EXPECT_EQ(TestNotifications::shared().shown.value(0).id, "vpn_bg_reconnect_failed");
    EXPECT_EQ(log.lines().filter(R"("reason":"unexpected")").size(), 1);
    EXPECT_EQ(events("connect_notice_shown").last().reason, "reconnect_gave_up");

    // The person looks at it again.
    world.vpn.onStart = {};
    post(AppDidBecomeActive{});
    settle();
    EXPECT_FALSE(vpn().showConnectFailedSheet) << "over a panel that is connecting";
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, AnotherNetworkGetsAttemptsOfItsOwn)
{
    connectAndRest();
    failAllStarts();
    world.vpn.drop();
    ASSERT_TRUE(passUntil([this] { return logged("attempting reconnect (5/5)"); }));
    moveToOtherNetwork();
    pass(30s);
    world.vpn.onStart = {};
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_EQ(notifications(), 0);

    failAllStarts();
    world.vpn.drop();
    ASSERT_TRUE(passUntil([] { return notifications() == 1; }));
    world.vpn.onStart = {};
    moveToOtherNetwork();
    EXPECT_TRUE(passUntilShown(VPNStatus::connected));
}

TEST_F(RecoveryTest, AnotherAccountGetsAttemptsOfItsOwnToo)
{
    connectAndRest();
    const auto usual = world.vpn.onStart;
    failAllStarts();
    world.vpn.drop();
    ASSERT_TRUE(passUntil([this] { return logged("attempting reconnect (5/5)"); }));
    post(AccountIdentitySwitched{});
    pass(5s);
    world.vpn.onStart = usual;
    switchInWidget(true);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    world.vpn.drop();
    pass(5s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(notifications(), 0);
}

TEST_F(RecoveryTest, SilentTunnelsDontCountAgainstAnotherAccount)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    const auto passUntilSilence = [this](int number) {
        carriesTraffic = false;
        const auto given = [&] { return log.lines().filter("data plane is dead").size() == number; };
        const bool isSilent = passUntil(given, 400s);
        carriesTraffic = true;
        return isSilent;
    };
    ASSERT_TRUE(passUntilSilence(3));
    post(AccountIdentitySwitched{});
    pass(5s);
    switchInWidget(true);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    ASSERT_TRUE(passUntilSilence(4));
    pass(20s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(notifications(), 0);
}

TEST_F(RecoveryTest, AnEntryThatSoonDropsItsTunnelsIsLeft)
{
    std::optional<qint64> dropping;
    for (const auto life : {2s, 25s}) {
        connectOnce();
        dropping.reset();
        dropTunnels(life, [&] {
            dropping = dropping ? dropping : vpn().entries().lastConnectEntryId();
            return vpn().entries().lastConnectEntryId() == dropping;
        });
        ASSERT_TRUE(connect());
        ASSERT_TRUE(passUntil([&] { return vpn().entries().lastConnectEntryId() != dropping; })) << life.count();
        pass(60s);
        EXPECT_EQ(shown(), VPNStatus::connected);
        EXPECT_LE(world.vpn.starts.size(), 6);
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().contains(*dropping));
        EXPECT_EQ(notifications(), 0);
        vpn().disconnect(true);
    }
}

TEST_F(RecoveryTest, WhereNoTunnelLastsThePersonIsTold)
{
    dropTunnels(2s);
    for (const bool hasEntries : {true, false}) {
        if (!hasEntries)
            VPNEntries::shared().clear();
        VPNEntries::shared().enabled = hasEntries;
        world.vpn.starts.clear();
        ASSERT_TRUE(connect());
        ASSERT_TRUE(passUntilSheet(400s)) << hasEntries;
        EXPECT_LE(world.vpn.starts.size(), hasEntries ? 24 : 7);
        expectRest();
    }
    EXPECT_EQ(notifications(), 2);
}

TEST_F(RecoveryTest, SoAreTheyWhereTheOthersAreSilent)
{
    VPNEntries::shared().enabled = false;
    dropTunnels(25s, [this] { return carriesTraffic = !carriesTraffic; });
    ASSERT_TRUE(connect());
    EXPECT_TRUE(passUntilSheet(600s));
    expectRest();
}

TEST_F(RecoveryTest, AMoveAfterALongOutageMayFailOnce)
{
    connectAndRest();
    pass(31s, 1s);
    setUplink(false);
    world.vpn.drop();
    pass(40s);
    setUplink(true);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    pass(5s);
    world.vpn.failingStarts = {VPNError(VPNError::connectionFailed, "Refused")};
    start(vpn().flow().reconnect("protection_change"));
    pass(30s);
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(RecoveryTest, AWalkOverDeadEntriesForgetsNoneThatWasLeftForItsDrops)
{
    connectAndRest();
    const auto entry = [this] { return vpn().entries().lastConnectEntryId(); };
    const auto dropping = entry();
    // The others carry nothing, but for the second, which hangs.
    std::optional<qint64> silent, hanging;
    dropTunnels(2s, [&] {
        carriesTraffic = entry() == dropping;
        silent = carriesTraffic || silent ? silent : entry();
        return carriesTraffic;
    });
    hangStarts([&] {
        if (silent && !hanging && entry() != silent && entry() != dropping)
            hanging = entry();
        return hanging && entry() == hanging;
    });
    world.vpn.drop();
    EXPECT_TRUE(passUntilSheet(400s));
    EXPECT_TRUE(hanging);
    expectRest();
    EXPECT_EQ(notifications(), 1);
}

TEST_F(RecoveryTest, AnExtensionThatKeepsDyingIsGivenUpAndBlamesNoEntry)
{
    connectOnce();
    dropTunnels(0.5s, [] { return true; }, true);
    press();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_LE(world.vpn.starts.size(), 7);
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    EXPECT_EQ(notifications(), 1);
}

TEST_F(RecoveryTest, AnEntryWhoseStartsFailAfterADropIsLeft)
{
    for (const auto delay : {4s, 9s, 15s}) {
        connectAndRest();
        const auto failing = vpn().entries().lastConnectEntryId();
        world.vpn.onStart = [=, this](TestVPN::Start) -> Task<> {
            if (vpn().entries().lastConnectEntryId() != failing)
                co_return;
            co_await sleep(delay);
            throw VPNError("ZuriruExt", -1, "Failed");
        };
        world.vpn.drop();
        pass(5s);
        ASSERT_TRUE(passUntilShown(VPNStatus::connected, 55s)) << delay.count();
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().contains(*failing));
        EXPECT_EQ(notifications(), 0);
        world.vpn.onStart = {};
    }
}

TEST_F(RecoveryTest, AMoveOfOursThatMeetsADeadNetworkIsADrop)
{
    for (const bool reconnects : {true, false}) {
        for (const auto outage : {1s, 4s, 8s}) {
            vpn().setAutoReconnectEnabled(true);
            connectAndRest();
            vpn().setAutoReconnectEnabled(reconnects);
            pass(31s);
            setUplink(false);
            const auto moving = start(vpn().flow().reconnect("test"));
            // The VPN service is back a second later.
            if (outage == 1s)
                world.vpn.killService();
            pass(outage);
            setUplink(true);
            ASSERT_TRUE(passUntilShown(VPNStatus::connected, 60s)) << reconnects << outage.count();
            EXPECT_FALSE(notifications() || vpn().showConnectFailedSheet);
            EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
        }
    }
}

TEST_F(RecoveryTest, WithAutoReconnectOffATunnelThatFallsOrFallsSilentEndsAndThatIsTold)
{
    const std::function<void()> ends[]{[this] { world.vpn.killExtension(); }, [this] { carriesTraffic = false; },
                                       [this] {
                                           setNetwork(false);
                                           world.vpn.setReasserting(true);
                                       }};
    for (const auto &end : ends) {
        vpn().setAutoReconnectEnabled(true);
        connectAndRest();
        vpn().setAutoReconnectEnabled(false);
        pass(31s);
        TestNotifications::shared().shown.clear();
        end();
        pass(130s, 0.5s);
        EXPECT_EQ(TestNotifications::shared().shown.value(0).id, "vpn_bg_reconnect_failed");
        EXPECT_EQ(TestNotifications::shared().shown.value(0).body, localized("vpn_notice_lost_body"));
        EXPECT_FALSE(vpn().showConnectFailedSheet || vpn().connectGaveUp) << "nothing was tried";
        carriesTraffic = true;
        setNetwork(true);
        expectRest();
    }
}

TEST_F(RecoveryTest, AfterTheTunnelsVerdictThePersonIsToldAndDecides)
{
    for (const int showsNotice : {1, 0}) {
        connectAndRest();
        pass(30s);
        TestNotifications::shared().shown.clear();
        ClientPolicy::absorb({{"showBackgroundReconnectFailed", showsNotice}});
        DesiredState::set(false, "monitor_carried_nothing");
        LivenessGiveUp::askToDisarm();
        LivenessGiveUp::note();
        world.vpn.drop(VPNError("ZuriruExt", 0, "Carries nothing"));
        pass(5s);
        expectRest();
        EXPECT_EQ(world.vpn.starts.size(), 1) << "on-demand's knock";
        EXPECT_EQ(vpn().profile().connection()->lastError().value_or(VPNError()).text, "Carries nothing");
        EXPECT_EQ(events("connect_notice_shown").last().reason, "liveness_gave_up");
        EXPECT_EQ(notifications(), showsNotice);
    }
}

TEST_F(RecoveryTest, ATunnelThatFallsJustBeforeTheNetworkGoesComesBackWithIt)
{
    for (const bool isPlanned : {false, true}) {
        connectAndRest();
        if (isPlanned)
            PlannedTeardown::mark();
        world.vpn.holdsStarts = true;
        world.vpn.drop();
        settle();
        setNetwork(false);
        pass(120s, 1s);
        EXPECT_EQ(shown(), VPNStatus::disconnected);
        world.vpn.holdsStarts = false;
        setNetwork(true);
        ASSERT_TRUE(passUntilShown(VPNStatus::connected, 10s)) << isPlanned;
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    }
}

TEST_F(RecoveryTest, AnEntryThatHangsAfterADropIsLeft)
{
    connectAndRest();
    const auto hanging = vpn().entries().lastConnectEntryId();
    hangStarts([&] { return vpn().entries().lastConnectEntryId() == hanging; });
    world.vpn.drop();
    pass(5s);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected, 55s));
    EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().contains(*hanging));
}

TEST_F(RecoveryTest, AttemptsThatHangAfterADropAreGivenUpWithANotification)
{
    connectAndRest();
    reachesCanaries = false;
    world.vpn.holdsStarts = true;
    world.vpn.drop();
    ASSERT_TRUE(passUntilSheet(150s));
    EXPECT_EQ(notifications(), 1);
    expectRest();
}

TEST_F(RecoveryTest, ARoutersRestartCostsNeitherTheTunnelNorAnEntryNorTheLocation)
{
    bool hangs = false, isRestarting = false;
    hangStarts([&] { return hangs && isRestarting; });
    connectOnce();
    VPNLocationService::shared().recordSelection("de-fra");
    for (const bool startsHang : {false, true}) {
        hangs = startsHang;
        connectAndRest();
        isRestarting = true;
        setUplink(false);
        world.vpn.drop();
        pass(startsHang ? 60s : 15s);
        isRestarting = false;
        setUplink(true);
        ASSERT_TRUE(passUntilShown(VPNStatus::connected, 40s)) << startsHang;
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
        EXPECT_EQ(VPNLocationService::shared().explicitSelection(), "de-fra");
        EXPECT_EQ(vpn().entries().currentGroup(), "de-fra");
        EXPECT_EQ(notifications(), 0);
    }

    hangs = false;
    setUplink(false);
    world.vpn.drop();
    ASSERT_TRUE(passUntilSheet());
    EXPECT_EQ(events("connect_notice_shown").last().reason, "blocked");
    EXPECT_EQ(notifications(), 1);
    expectRest();
}

TEST_F(RecoveryTest, WhereTheServiceAndTheOpenInternetAreSilentTheStoredConfigurationIsRaised)
{
    storePersonalConfig("trusttunnel://ann:secret@192.0.2.1:443");
    reachesCanaries = false;
    service.troubles = {{.silent = true}};
    world.vpn.holdsStarts = true;
    press();
    ASSERT_TRUE(passUntil([this] { return !world.vpn.starts.isEmpty(); }, 40s));
    pass(19s);
    world.vpn.finishStart();
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 1s));
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(RecoveryTest, EntriesOfWhichNoneWorksAreFetchedAnewOnce)
{
    MacWindowManager::shared().showMainWindow();
    connectOnce();
    const auto working = world.vpn.onStart;
    const auto fetches = [this] {
        return std::ranges::count(events("config_requested"), "walk_exhausted",
                                  [](const auto &event) { return event.context["trigger"].toString(); });
    };
    for (const bool newOnesWork : {false, true}) {
        // Nothing else may bring them.
        service.troubles = {{.path = "/vpn/config", .delay = 1}};
        failAllStarts();
        const auto before = fetches();
        press();
        ASSERT_TRUE(passUntil([&] { return fetches() > before; }));
        service.catalogue.entries.entries.removeLast();
        ++service.catalogue.entries.v;
        if (newOnesWork)
            world.vpn.onStart = working;
        ASSERT_TRUE(newOnesWork ? passUntilShown(VPNStatus::connected) : passUntilSheet());
        EXPECT_EQ(fetches(), before + 1);
        EXPECT_EQ(notifications(), 0);
    }
}

TEST_F(RecoveryTest, AStartOfTheWidgetThatHasFailedBeforeItIsSeenIsFollowedUp)
{
    connectOnce();
    pass(1s);
    DesiredState::set(true, "widget");
    DesiredState::setSwitchedOff(false);
    // Both reports wait for a busy loop.
    for (const auto report : {TrustZuriruStatus::connecting, TrustZuriruStatus::disconnected})
        TrustZuriruService::shared().status = report;
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 10s));
}

TEST_F(RecoveryTest, ASwitchOffInTheWidgetBetweenTwoAttemptsDisarms)
{
    ASSERT_TRUE(connect());
    pass(1s);
    setNetwork(false);
    world.vpn.drop();
    pass(5s);
    ASSERT_TRUE(world.vpn.profiles().first().isOnDemandEnabled);
    switchInWidget(false);
    setNetwork(true);
    pass(10s);
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);
}

TEST_F(RecoveryTest, ATunnelThatIsFoundRunningIsArmed)
{
    DesiredState::set(true, "widget");
    world.vpn.raise(world.vpn.add({.provider = BrandConfig::current().zuriruBundleID}));
    settle();
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_TRUE(isArmed());
}

TEST_F(RecoveryTest, TheWidgetsSwitchOffEndsTheWalkOffASilentTunnel)
{
    connectOnce();
    carriesTraffic = false;
    world.vpn.holdsStops = true;
    press();
    ASSERT_TRUE(passUntil([this] { return world.vpn.status() == TunnelStatus::disconnecting; }));
    switchInWidget(false);
    world.vpn.finishStop();
    expectRest();
}

TEST_F(RecoveryTest, AMoveThatYieldsToAnotherVPNIsOver)
{
    connectAndRest();
    setOtherVPN(true);
    EXPECT_FALSE(outcome(vpn().flow().reconnect("test")));
    expectRest();
    EXPECT_FALSE(isArmed() || vpn().showConnectFailedSheet);
    EXPECT_EQ(vpn().foreignVPNNoticeToken, 1);
}

TEST_F(RecoveryTest, WhatWasRaisedBesideAnotherVPNIsRaisedAgainBesideIt)
{
    const std::function<void()> raises[]{[this] { EXPECT_TRUE(connect()); }, [this] { switchInWidget(true); }};
    for (const auto &raise : raises) {
        connectOnce();
        setOtherVPN(true);
        raise();
        ASSERT_TRUE(passUntilShown(VPNStatus::connected));
        pass(31s);
        EXPECT_TRUE(outcome(vpn().flow().reconnect("test")));
        ASSERT_TRUE(passUntilShown(VPNStatus::connected, 10s));
        world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
        pass(5s);
        ASSERT_TRUE(passUntilShown(VPNStatus::connected, 10s));
        EXPECT_EQ(vpn().foreignVPNNoticeToken, 0);
        setOtherVPN(false);
    }
}

TEST_F(RecoveryTest, AProfileRemovedFromOutsideIsAskedForOnceAndAGrantTakesTheRefusalBack)
{
    connectAndRest();
    world.vpn.questions = 0;
    world.vpn.permission = false;
    await(world.vpn.remove(world.vpn.profiles().first()));
    pass(120s, 1s);
    EXPECT_EQ(world.vpn.questions, 1);
    EXPECT_EQ(shown(), VPNStatus::error);

    world.vpn.permission = true;
    EXPECT_TRUE(outcome(vpn().ensureVPNConfiguration()));
    EXPECT_EQ(shown(), VPNStatus::disconnected);
}

TEST_F(RecoveryTest, AVPNServiceThatDoesntAnswerIsToldAsSuch)
{
    // The first press has no profile yet.
    for (const int presses : {1, 2}) {
        world.vpn.failingCalls["loadAll"] = {VPNError::serviceUnavailable, "No reply"};
        press();
        pass(120s, 1s);
        EXPECT_EQ(vpn().displayStatus(), VPNStatus(VPNStatus::error, localized("vpn_service_unavailable")));
        EXPECT_FALSE(vpn().showConnectFailedSheet);
        EXPECT_EQ(notifications(), presses) << "no window is open that could tell";
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
        world.vpn.failingCalls.clear();
        connectOnce();
    }
}

TEST_F(RecoveryTest, AnotherVPNThatTakesOverIsLeftAlone)
{
    connectAndRest();
    setOtherVPN(true);
    failAllStarts();
    world.vpn.drop();
    pass(5s);
    expectRest();
    EXPECT_EQ(DesiredState::get(), false);
    EXPECT_EQ(vpn().foreignVPNNoticeToken, 1);

    press();
    ASSERT_TRUE(passUntil([this] { return vpn().foreignVPNNoticeToken == 2; }));
    EXPECT_FALSE(vpn().showConnectFailedSheet);
}

TEST_F(RecoveryTest, AMoveOfTheTunnelsOwnIsNeitherADropNorAnAttempt)
{
    connectAndRest();
    world.vpn.calls.clear();
    world.vpn.holdsStarts = true;
    PlannedTeardown::mark();
    world.vpn.drop();
    pass(19s);
    EXPECT_EQ(shown(), VPNStatus::connecting);
    world.vpn.holdsStarts = false;
    world.vpn.finishStart();
    pass(30s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_FALSE(world.vpn.calls.contains("start"));

    // One after which nobody raises the tunnel is a drop after all.
    vpn().profile().onDemand.disableOnDemand(true);
    settle();
    PlannedTeardown::mark();
    world.vpn.drop();
    pass(19s);
    EXPECT_FALSE(world.vpn.calls.contains("start"));
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 10s));
    EXPECT_FALSE(logged("connect failed"));
}

TEST_F(RecoveryTest, AStopThatNeverEndsDoesntSayDisconnectingForEver)
{
    connectAndRest();
    world.vpn.holdsStops = true;
    switchInWidget(false);
    pass(1s);
    ASSERT_EQ(shown(), VPNStatus::disconnecting);
    pass(10s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
}
