/*
 * Checks timers on two clocks: the test's, where advance() plays through 300 seconds at once, and
 * the system's, where real time has to pass.
 */
#include "Platform/testing/TestWorld.h"

#include <gtest/gtest.h>

TEST(Clock, RingsInOrderAndStopsWithItsTimer)
{
    TestWorld world;
    QStringList rung;
    const Timer late = Clock::shared().after(20s, [&] { rung << "late"; });
    const Timer early = Clock::shared().after(10s, [&] { rung << "early"; });
    Timer repeating;
    // Rings at 8, 16 and 24 s. With "early" at 10 and "late" at 20 the third ring makes the fifth
    // entry, and the timer stops itself from within its own callback.
    repeating = Clock::shared().every(8s, [&] {
        rung << "again";
        if (rung.size() >= 5)
            repeating.stop();
    });
    Timer stopped = Clock::shared().after(1s, [&] { rung << "stopped"; });
    stopped.stop();
    stopped.stop();
    const double before = Clock::shared().now();
    world.advance(300s);
    EXPECT_EQ(rung, QStringList({"again", "early", "again", "late", "again"}));
    EXPECT_EQ(Clock::shared().now(), before + 300);
}

TEST(Clock, SystemTimersKeepTheirTime)
{
    // A plain World, without the test's clock.
    World world;
    const double begun = Clock::shared().uptime().count();
    double rung = 0;
    Timer timer;
    timer = Clock::shared().after(0.05s, [&] {
        rung = Clock::shared().uptime().count();
        timer.stop();
    });
    ASSERT_TRUE(waitUntil([&] { return rung > 0; }));
    EXPECT_GE(rung - begun, 0.049);
    EXPECT_GT(Clock::shared().now(), 1.7e9);
}
