/*
 * Checks two ways of spreading news: values that tell their observers of assignments, and posted
 * messages told apart by their type. Both deliver when the loop turns, so the tests act, call
 * settle() and then compare. The returned observation is what stops the delivery.
 */
#include "Platform/testing/TestWorld.h"
#include "Platform/values/Messages.h"
#include "Platform/values/Published.h"

#include <gtest/gtest.h>

TEST(Published, GivesTheValueOfTheMomentAndThenEveryAssignment)
{
    TestWorld world;
    Published<int> value{1};
    QList<int> all;
    QList<int> changes;
    auto seen = value.observe([&](int now) { all << now; });
    const auto seenChanges =
        value.observe([&](int now) { changes << now; }, Published<int>::SkipRepeats | Published<int>::SkipFirst);
    value = 1;
    value = 2;
    value = 2;
    EXPECT_TRUE(all.isEmpty());
    settle();
    // The value at the start, then each of the three assignments, repeats included.
    EXPECT_EQ(all, QList<int>({1, 1, 2, 2}));
    EXPECT_EQ(changes, QList<int>({2}));
    value = 3;
    // The 3 is assigned but not yet delivered; stopping drops it.
    seen.stop();
    settle();
    EXPECT_EQ(all.size(), 4);
}

TEST(Published, AnObserverMayAssignAndLeaveFromInside)
{
    TestWorld world;
    Published<int> value{0};
    QList<int> seen;
    Observation observation;
    observation = value.observe([&](int now) {
        seen << now;
        // Each assignment brings a further call, 0 to 3; the last one stops, so the 9 is not seen.
        if (now < 3)
            value = now + 1;
        else
            observation.stop();
    });
    settle();
    value = 9;
    settle();
    EXPECT_EQ(seen, QList<int>({0, 1, 2, 3}));
}

TEST(Notifications, ReachTheirNameOnlyAndLater)
{
    TestWorld world;
    QStringList heard;
    struct Login {
        QString who;
    };
    struct Logout {
        QString who;
    };
    // Without an observer the message is lost, not kept for one that comes later.
    post(Login{"nobody listens yet"});
    auto observation = observe<Login>([&](const Login &login) { heard << login.who; });
    post(Login{"a"});
    post(Logout{"b"});
    EXPECT_TRUE(heard.isEmpty());
    settle();
    EXPECT_EQ(heard, QStringList("a"));
    observation.stop();
    post(Login{});
    settle();
    EXPECT_EQ(heard.size(), 1);
}
