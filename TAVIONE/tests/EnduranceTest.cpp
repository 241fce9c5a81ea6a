#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/tests/ConnectionTest.h"

#include <random>

using EnduranceTest = ConnectionTest;

TEST_F(EnduranceTest, AKilledExtensionComesBackAHundredTimes)
{
    ASSERT_TRUE(connect());
    for (int kills = 1; kills <= 100; ++kills) {
        pass(0.25s * (kills % 8));
        const auto starts = world.vpn.starts.size();
        world.vpn.killExtension();
        ASSERT_TRUE(passUntil([&] { return world.vpn.starts.size() > starts && status() == VPNStatus::connected; }))
            << kills;
    }
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_FALSE(vpn().showConnectFailedSheet);
}

TEST_F(EnduranceTest, AfterAnHourWithoutANetworkTheTunnelIsBack)
{
    ASSERT_TRUE(connect());
    pass(1s);
    setNetwork(false);
    world.vpn.drop(VPNError(VPNError::connectionFailed, "No network"));
    pass(1h, 10s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_FALSE(vpn().showConnectFailedSheet);

    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
    pass(60s);
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_EQ(world.vpn.starts.size(), 2);
}

TEST_F(EnduranceTest, SoIsOneWhoseEngineWaitedForTheNetwork)
{
    ASSERT_TRUE(connect());
    pass(1s);
    setNetwork(false);
    world.vpn.setReasserting(true);
    pass(1h, 10s);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_FALSE(vpn().showConnectFailedSheet);

    setNetwork(true);
    EXPECT_TRUE(passUntilShown(VPNStatus::connected, 5s));
}

/// Other runs of presses: --gtest_shuffle, with --gtest_repeat or --gtest_random_seed.
TEST_F(EnduranceTest, TwoHundredPressesEndWhereTheLastOneWanted)
{
    std::mt19937 random(GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 1);
    const auto oneOf = [&](const auto &choices) { return choices[random() % std::size(choices)]; };
    constexpr std::array<Seconds, 8> moments{0s, 0s, 0.01s, 0.1s, 0.3s, 1s, 3s, 7s};
    constexpr std::array groups{"nl-ams", "de-fra", "us-nyc"};
    QString raisedOn;
    world.vpn.onStart = [&, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        raisedOn = configHost(appGroupZuriruConfig()).value_or("");
        co_await sleep(oneOf(moments) / 4);
        co_await rise(start);
    };
    ASSERT_TRUE(connect());

    bool wantsOn = true, hasNetwork = true;
    QString picked = groups[0];
    QStringList done;
    for (int presses = 1; presses <= 200; ++presses) {
        switch (random() % 6) {
        case 0:
            done << "connect";
            wantsOn = true;
            press();
            break;
        case 1:
            done << "disconnect";
            wantsOn = false;
            vpn().disconnect(true);
            break;
        case 2:
            done << (picked = oneOf(groups));
            VPNLocationService::shared().recordSelection(done.last());
            LocationSwitchCoordinator::shared().start(done.last(), vpn().status->isActive());
            break;
        case 3:
            done << (hasNetwork ? "network gone" : "network back");
            setNetwork(hasNetwork = !hasNetwork);
            break;
        default:
            // The widget's switch shows the tunnel, and asks for the opposite.
            wantsOn = !isActive(world.vpn.status());
            done << (wantsOn ? "widget on" : "widget off");
            switchInWidget(wantsOn);
        }
        AppLogger::vpn.info("TEST %s", done.last());
        pass(oneOf(moments));
        if (presses % 5 != 0)
            continue;

        setNetwork(hasNetwork = true);
        pass(10s);
        pass(80s, 2s);
        const auto trace = std::exchange(done, {}).join(", ").toStdString();
        ASSERT_EQ(shown(), wantsOn ? VPNStatus::connected : VPNStatus::disconnected) << presses << ": " << trace;
        ASSERT_EQ(world.vpn.status(), wantsOn ? TunnelStatus::connected : TunnelStatus::disconnected) << trace;
        ASSERT_EQ(world.vpn.profiles().first().isOnDemandEnabled, wantsOn) << trace;

        ASSERT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty()) << presses << ": " << trace;
        if (wantsOn)
            ASSERT_EQ(raisedOn, picked + ".localhost") << presses << ": " << trace;
    }
}

TEST_F(EnduranceTest, AConnectionThatHoldsIsLeftAlone)
{
    ASSERT_TRUE(connect());
    pass(130s);
    const auto calls = world.vpn.calls.size();
    const auto began = std::clock();
    pass(600s, 5s);
    RecordProperty("processorMs", int((std::clock() - began) * 1000 / CLOCKS_PER_SEC));
    EXPECT_EQ(world.vpn.starts.size(), 1);
    // One look at the tunnel's bytes a minute.
    EXPECT_EQ(world.vpn.calls.mid(calls), QStringList(10, "traffic"));
}
