/*
 * Puts a connection through long stretches of trouble and of quiet. Each test connects first, then
 * kills the extension, takes the network away or just lets time pass. What came of it is read from
 * the starts and calls that `world.vpn` records and from the status the person is shown.
 */
#include "Platform/testing/TestVPN.h"
#include "TAVIONE/tests/ConnectionTest.h"

using EnduranceTest = ConnectionTest;

TEST_F(EnduranceTest, AKilledExtensionComesBackAHundredTimes)
{
    ASSERT_TRUE(connect());
    for (int kills = 1; kills <= 100; ++kills) {
        // A tunnel that never stands is given up.
        if (kills % 3 == 0)
            pass(30s, 15s);
        // Waits 0 to 1.75 s, so the kills fall at different moments after a connect: kill 7 waits
        // 1.75 s, kill 8 comes at once.
        pass(0.25s * (kills % 8));
        // Counted before the kill, since a status still connected from the last start would
        // otherwise end the wait at once.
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

TEST_F(EnduranceTest, AConnectionThatHoldsIsLeftAlone)
{
    ASSERT_TRUE(connect());
    pass(130s);
    // Leaves out the calls made while connecting, so 600 s at one a minute make ten.
    const auto calls = world.vpn.calls.size();
    const auto began = std::clock();
    pass(600s, 5s);
    RecordProperty("processorMs", int((std::clock() - began) * 1000 / CLOCKS_PER_SEC));
    EXPECT_EQ(world.vpn.starts.size(), 1);
    // One look at the tunnel's bytes a minute.
    EXPECT_EQ(world.vpn.calls.mid(calls), QStringList(10, "traffic"));
}
