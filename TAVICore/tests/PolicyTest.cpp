#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/testing/TakenEvents.h"

#include <gtest/gtest.h>

#include <QJsonObject>

namespace {

class PolicyTest : public testing::Test {
protected:
    bool takeMove()
    {
        return ClientPolicy::takeServerReconnect([this](const QString &line) { log << line; });
    }
    bool takeAsk()
    {
        return ClientPolicy::takeReplacementAsk([this](const QString &line) { log << line; });
    }

    TestWorld world;
    QStringList log;
};

} // namespace

TEST_F(PolicyTest, ValuesStayWithinTheirLimits)
{
    EXPECT_EQ(ClientPolicy::value("reconnectsPerHourMax"), 6);
    EXPECT_EQ(ClientPolicy::absorbedAt(), std::nullopt);
    EXPECT_EQ(ClientPolicy::absorb({{"assignmentPollSec", "30"}, {"quickRetriesMax", 9}}), 0);
    EXPECT_EQ(ClientPolicy::absorbedAt(), std::nullopt);

    EXPECT_EQ(ClientPolicy::absorb({{"assignmentPollSec", 30},
                                    {"reconnectsPerHourMax", 100},
                                    {"cheapEndpointMissingStreak", 1},
                                    {"healthMovesPerSession", 0},
                                    {"replacementAsksPerChain", 1.5},
                                    {"showVpnNotices", false}}),
              6);
    EXPECT_EQ(ClientPolicy::absorbedAt(), TestClock::start);
    EXPECT_EQ(AppGroup::defaults().get<double>("policy.assignmentPollSec"), 30);
    EXPECT_EQ(ClientPolicy::value("assignmentPollSec"), 60);
    EXPECT_EQ(ClientPolicy::value("reconnectsPerHourMax"), 6);
    EXPECT_EQ(ClientPolicy::value("cheapEndpointMissingStreak"), 2);
    EXPECT_EQ(ClientPolicy::value("healthMovesPerSession"), 0);
    EXPECT_EQ(ClientPolicy::count("replacementAsksPerChain"), 2);
    EXPECT_EQ(ClientPolicy::value("showVpnNotices"), 0);

    AppGroup::defaults().set("policy.trafficCheckSec", "5");
    EXPECT_EQ(ClientPolicy::value("trafficCheckSec"), 3);
}

TEST_F(PolicyTest, TheServiceMovesUsSixTimesAnHour)
{
    AppGroup::defaults().set("vpnServerReconnectsHour", QVariantList({"damaged"}));
    for (int i = 0; i < 6; ++i) {
        EXPECT_TRUE(takeMove());
        world.advance(10s);
    }
    EXPECT_FALSE(takeMove());
    EXPECT_EQ(log.first(), "ServerReconnectBudget: allowed (1/6 in the last hour)");
    EXPECT_EQ(log.last(), "ServerReconnectBudget: 6/6 moves off a working tunnel in the last hour — refusing this one");

    ClientPolicy::refundServerReconnect();
    EXPECT_TRUE(takeMove());
    world.advance(120s);
    ClientPolicy::refundServerReconnect();
    EXPECT_FALSE(takeMove());
    world.advance(3420s);
    EXPECT_TRUE(takeMove());
}

TEST_F(PolicyTest, ReplacementsAreAskedForTwiceInARow)
{
    EXPECT_TRUE(takeAsk());
    ClientPolicy::refundReplacementAsk();
    EXPECT_TRUE(takeAsk());
    EXPECT_TRUE(takeAsk());
    world.advance(60s);
    EXPECT_FALSE(takeAsk());
    EXPECT_EQ(log.last(), "ReplacementChain: already asked 2/2 in this series; a new one starts 1740s from now");
    EXPECT_FALSE(takeAsk());
    const auto events = takenEvents();
    ASSERT_EQ(events.size(), 1);
    EXPECT_EQ(events[0]["key"], "replacement_chain_exhausted");
    EXPECT_EQ(events[0]["at"], "1700000060");
    EXPECT_EQ(events[0]["ctx"], R"({"asks":"2","cap":"2","windowSec":"1800"})");
    EXPECT_TRUE(takenEvents().isEmpty());

    world.advance(1741s);
    log.clear();
    EXPECT_TRUE(takeAsk());
    EXPECT_EQ(log,
              QStringList({"ReplacementChain: series expired (1801s old) — starting a fresh one",
                           "ReplacementChain: asking for a replacement (1/2 in this series)"}));
    world.clock.jump(-10s);
    EXPECT_TRUE(takeAsk());
    EXPECT_TRUE(log.contains("ReplacementChain: series expired (timestamp is in the future) — starting a fresh one"));
    for (const auto end : {ClientPolicy::resetReplacementChain, ClientPolicy::forgetBudgets}) {
        end();
        EXPECT_TRUE(takeAsk());
        EXPECT_TRUE(takeAsk());
        EXPECT_FALSE(takeAsk());
        EXPECT_EQ(takenEvents().size(), 1);
    }
}
