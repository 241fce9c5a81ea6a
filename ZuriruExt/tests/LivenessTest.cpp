#include "ZuriruExt/watch/ZuriruLivenessMonitor.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Promise.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"

namespace {

class LivenessTest : public testing::Test {
protected:
    /// A way that doesn't work keeps silent.
    static Task<bool> answer(bool works)
    {
        if (!works)
            co_await Promise<>();
        co_return true;
    }
    void watch(bool isServiceChannel = false)
    {
        monitor.emplace(isServiceChannel,
                        ZuriruLivenessMonitor::Hooks{[this](const QString &) { return answer(outside); },
                                                     [this](const QString &) { return answer(through); },
                                                     [this] { ++stalls; }});
        monitor->start();
        // From here on, every 30 s hold one whole check.
        world.advance(20s);
    }
    void checks(int count) { world.advance(count * 30s); }

    TestWorld world;
    const RecordedLog log;
    Defaults &suite = AppGroup::defaults();
    bool outside = true;
    bool through = true;
    int stalls = 0;
    std::optional<ZuriruLivenessMonitor> monitor;
};

} // namespace

TEST_F(LivenessTest, NoticesADeadTunnelOnAHealthyNetworkAfterThreeFailuresInARow)
{
    watch();
    through = false;
    checks(2);
    through = true;
    checks(1);
    through = false;
    checks(2);
    EXPECT_EQ(stalls, 0);
    checks(10);
    EXPECT_EQ(stalls, 1);
    EXPECT_EQ(suite.get<QStringList>("vpnZuriruStalledTargets"), QStringList({"1.1.1.1", "8.8.8.8", "9.9.9.9"}));
    EXPECT_FALSE(DesiredState::get());
}

TEST_F(LivenessTest, AResolverThatIsBlockedOutsideIsAFalseAlarm)
{
    suite.set("vpnLivenessFalseAlarms", "damaged");
    outside = false;
    watch();
    checks(5);
    EXPECT_EQ(stalls, 0);
    EXPECT_EQ(suite.get<QVariantMap>("vpnLivenessFalseAlarms", {})["8.8.8.8"], 2);
}

TEST_F(LivenessTest, GivesUpOnlyAfterRebuildsWithoutAGoodCheckBetween)
{
    const auto deadRun = [this] {
        through = false;
        watch();
        checks(3);
    };
    deadRun();
    deadRun();
    through = true;
    watch();
    checks(1);
    deadRun();
    deadRun();
    EXPECT_FALSE(LivenessGiveUp::at());
    deadRun();
    EXPECT_EQ(stalls, 5);
    EXPECT_EQ(DesiredState::setter(), "monitor_carried_nothing");
    EXPECT_TRUE(LivenessGiveUp::at() && LivenessGiveUp::disarmAskedAt());
}

TEST_F(LivenessTest, TheServiceChannelNeedsNoAnswerThroughItAndNeverWithdrawsTheWish)
{
    suite.set("policy.livenessRebuildsMax", 1);
    through = false;
    watch(true);
    checks(5);
    EXPECT_EQ(stalls, 0);
    outside = false;
    checks(3);
    EXPECT_EQ(stalls, 1);
    EXPECT_TRUE(LivenessGiveUp::at());
    EXPECT_FALSE(DesiredState::get() || LivenessGiveUp::disarmAskedAt());
}

TEST_F(LivenessTest, ACheckThatSleepOrALostNetworkInterruptsIsNoFailure)
{
    through = false;
    watch();
    checks(2);
    world.advance(12s);
    monitor->setDeviceHasNetwork(false);
    checks(3);
    monitor->setDeviceHasNetwork(true);
    world.advance(30s);
    monitor->stop();
    checks(3);
    monitor->start();
    checks(2);
    world.advance(20s);
    EXPECT_EQ(stalls, 0);
}
