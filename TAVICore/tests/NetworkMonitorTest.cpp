#include "TAVICore/network/NetworkMonitor.h"
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

TEST(NetworkMonitorTest, FollowsThePathFromTheFirstOneOn)
{
    TestWorld world;
    auto &monitor = NetworkMonitor::shared();
    EXPECT_FALSE(monitor.hasMeasuredPath);
    settle();
    EXPECT_TRUE(monitor.hasMeasuredPath);
    EXPECT_TRUE(monitor.isConnected);
    EXPECT_EQ(monitor.connectionType.get(), NetworkInterface::Type::WiFi);

    world.network.path = {};
    settle();
    EXPECT_TRUE(monitor.hasMeasuredPath);
    EXPECT_FALSE(monitor.isConnected);
    EXPECT_EQ(monitor.connectionType.get(), std::nullopt);
}
