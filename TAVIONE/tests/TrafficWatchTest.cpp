/*
 * Follows a tunnel after it has come up: whether it carries traffic, which verdict is reported,
 * and what takes its place when it stays silent. Tests set carriesTraffic, move simulated time on,
 * and read the outcome from the recorded starts, the events and the status shown. Those about
 * moving between entries call learnEntries first, while some switch entries off to reach the
 * handling without them. The tunnel's own status can already be connected while the person is
 * still shown connecting, and several tests rest on that difference.
 */
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/launch/MenuBarIcon.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class Traffic : public ConnectionTest {
protected:
    /// The first connect brings the entries, and those after it walk them.
    void learnEntries()
    {
        ASSERT_TRUE(connect());
        pass(1s);
        vpn().disconnect(true);
        ASSERT_TRUE(passUntilShown(VPNStatus::disconnected));
        // Cleared so that the next connect is start number one. Events stay in place, so their
        // number is kept and verdicts() skips that many.
        world.vpn.starts.clear();
        earlierVerdicts_ = events("vpn_connect_result").size();
    }
    /// The tunnels so far are silent, and the next one carries.
    bool passUntilReplaced(Seconds limit)
    {
        // Counts from this call, so an earlier replacement does not satisfy it. Traffic is turned
        // on only after the wait; sooner, the silent tunnel could recover and never be replaced.
        const auto starts = world.vpn.starts.size();
        const bool replaced = passUntil([&] { return world.vpn.starts.size() > starts; }, limit);
        carriesTraffic = true;
        return replaced && passUntilShown(VPNStatus::connected);
    }
    // Joins the verdicts with spaces, a reason following its result after a colon:
    // "no_traffic:traffic_check usable" is two verdicts. Without learnEntries nothing is skipped.
    QString verdicts() const
    {
        QStringList told;
        for (const auto &event : events("vpn_connect_result").mid(earlierVerdicts_))
            told << *event.result + (event.reason ? ":" + *event.reason : "");
        return told.join(' ');
    }

private:
    qsizetype earlierVerdicts_ = 0;
};

TEST_F(Traffic, ATunnelThatCarriesIsToldOnceAndItsEntryRemembered)
{
    learnEntries();
    ASSERT_TRUE(connect());
    EXPECT_EQ(vpn().traffic().lastTrafficCheckFields["trafficBy"].toString(), "bytes");
    ZuriruEntryRecord::recordStartedEntry(appGroupZuriruConfig());
    // Many checks fit into 200 seconds, yet there must be one verdict and one start.
    pass(200s, 0.5s);
    EXPECT_EQ(verdicts(), "usable");
    EXPECT_EQ(VPNEntries::shared().goodKeys("wifi").size(), 1);
    EXPECT_GE(vpn().currentPingMs().get(), 0);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    ASSERT_TRUE(connect());
    // The second connect finds the entry already remembered and does not report it again.
    EXPECT_EQ(events("entry_good").size(), 1);
}

TEST_F(Traffic, AQuietTunnelThroughWhichTheServiceAnswersIsLeftAlone)
{
    learnEntries();
    // An answer without the header that says "not through the tunnel".
    service.troubles = {{.path = "/vpn/alive", .status = 200}};
    // No bytes arrive, so the verdict has to come from the answer above, which is why trafficBy
    // reads "alive" here and "bytes" in the test before.
    carriesTraffic = false;
    ASSERT_TRUE(connect());
    pass(30s);
    EXPECT_EQ(verdicts(), "usable");
    EXPECT_EQ(events("vpn_connect_result").last().context["trafficBy"].toString(), "alive");
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Traffic, TunnelsThatRiseButNeverCarryAreGivenUp)
{
    VPNEntries::shared().enabled = false;
    carriesTraffic = false;
    ASSERT_TRUE(connect());
    pass(400s, 1s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_TRUE(vpn().showConnectFailedSheet);
}

TEST_F(Traffic, ATunnelThatTheWidgetEndsBeforeItsFirstBytesHasNotDropped)
{
    carriesTraffic = false;
    ASSERT_TRUE(connect());
    // Ends the tunnel from outside the app's own disconnect. The empty string means that neither a
    // success nor a failure was reported.
    switchInWidget(false);
    pass(30s);
    EXPECT_EQ(verdicts(), "");
}

TEST_F(Traffic, ASilentEntryIsLeftForTheNextBeforeThePersonSeesConnected)
{
    learnEntries();
    carriesTraffic = false;
    (void)press();
    // Waits for the tunnel's own status, not the shown one, to catch the moment when it is up but
    // not yet proven.
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::connected; }));
    const auto silent = AppliedNode::host();
    QList<VPNStatus> seen;
    const auto watching = vpn().effectiveStatus.observe([&](const VPNStatus &shown) { seen << shown; });
    EXPECT_EQ(MenuBarIcon::shownStatus(), VPNStatus::connecting);

    ASSERT_TRUE(passUntilReplaced(10s));
    pass(1s);
    EXPECT_NE(AppliedNode::host(), silent);
    // The list opens with the value current when observing began. A single "connected" after it
    // means that the silent tunnel was never shown as such.
    EXPECT_EQ(seen, QList<VPNStatus>({VPNStatus::connecting, VPNStatus::connected}));
    EXPECT_EQ(verdicts(), "no_traffic:traffic_check usable");
    EXPECT_EQ(events("connect_series").last().context["steps"].toInt(), 2);
}

TEST_F(Traffic, ATunnelOnASlowLineGetsTheTimeThatItNeeds)
{
    learnEntries();
    // The record written at each start is what earns the tunnel a longer wait: traffic begins only
    // after 7 seconds, and still no second start follows.
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        ZuriruEntryRecord::writeLastEntry({"192.0.2.1:443", 900});
        co_return;
    };
    carriesTraffic = false;
    (void)press();
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::connected; }));
    pass(7s);
    carriesTraffic = true;
    pass(10s);
    EXPECT_EQ(verdicts(), "usable");
    EXPECT_EQ(world.vpn.starts.size(), 1);
}

TEST_F(Traffic, WhenAllEntriesAreSilentThePersonIsTold)
{
    learnEntries();
    carriesTraffic = false;
    (void)press();
    ASSERT_TRUE(passUntil([&] { return vpn().showConnectFailedSheet.get(); }));
    // Taken once the sheet is up; the 120 seconds after it must bring no further attempt.
    const auto starts = world.vpn.starts.size();
    pass(120s, 2s);
    EXPECT_EQ(world.vpn.starts.size(), starts);
    EXPECT_EQ(shown(), VPNStatus::disconnected);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
}

TEST_F(Traffic, ADeadLocationIsLeftThreeTimesInHalfAnHour)
{
    VPNEntries::shared().enabled = false;
    ASSERT_TRUE(connect());
    pass(1s);
    vpn().disconnect(true);
    carriesTraffic = false;
    ASSERT_TRUE(connect());
    // Three switches are made, and the fourth event only reports that the limit is reached.
    ASSERT_TRUE(passUntil([&] { return events("location_switch").size() == 4; }, 200s));
    QStringList results;
    for (const auto &event : events("location_switch"))
        results << *event.result;
    EXPECT_EQ(results.join(' '), "auto_switch auto_switch auto_switch limit_reached");
    // Only the end is compared, because the verdict of the first, working connection is in the
    // string too.
    EXPECT_TRUE(verdicts().endsWith("no_traffic:no_first_byte"));
    EXPECT_EQ(status(), VPNStatus::connected);
}

TEST_F(Traffic, ADeviceWithoutANetworkBlamesNeitherLocationNorTunnel)
{
    carriesTraffic = false;
    ASSERT_TRUE(connect());
    // The network goes while the tunnel is silent, so the silence has a local cause and 300
    // seconds of it must not trigger a move.
    setNetwork(false);
    pass(300s, 1s);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_TRUE(events("location_switch").isEmpty());
    EXPECT_TRUE(events("endpoint_failover").isEmpty());
}

TEST_F(Traffic, ATunnelThatFallsSilentLaterIsReplacedAfterFivePings)
{
    ASSERT_TRUE(connect());
    pass(30s, 1s);
    carriesTraffic = false;
    // After 40 silent seconds the ping already reads -1, but the tunnel is kept. The replacement
    // has to come in the 40 seconds after that.
    pass(40s, 1s);
    EXPECT_EQ(vpn().currentPingMs().get(), -1);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    EXPECT_TRUE(passUntilReplaced(40s));
}

TEST_F(Traffic, TheHealthCheckMovesWithinItsCapAndThenPauses)
{
    learnEntries();
    ClientPolicy::absorb({{"healthMovesPerSession", 1}});
    ASSERT_TRUE(connect());
    // Needed once for each tunnel, the replacement included. The second before it lets the tunnel
    // carry first, so that this is a later silence and not a failed connect.
    const auto fallSilent = [&] {
        pass(1s);
        // It would be the quicker of the two.
        vpn().traffic().ping.stop();
        carriesTraffic = false;
    };
    fallSilent();
    // Together with the next wait this places the move between 170 and 200 seconds.
    pass(170s, 1s);
    ASSERT_TRUE(passUntilReplaced(30s));
    EXPECT_EQ(events("endpoint_failover").last().detail, "health_check");

    fallSilent();
    pass(600s, 2s);
    EXPECT_EQ(events("endpoint_failover").last().detail, "move_cap_reached");
    // One move and one notice of the cap; the notice is not repeated during the 600 seconds.
    EXPECT_EQ(events("endpoint_failover").size(), 2);
    // With the 600 seconds above, the pause lasts at least 2050 seconds without a new start, and
    // then a move is allowed again.
    pass(1450s, 10s);
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_TRUE(passUntilReplaced(200s));
}

TEST_F(Traffic, AnotherNetworkCostsAMoveOnlyWhenNothingComesThrough)
{
    learnEntries();
    ASSERT_TRUE(connect());
    moveToOtherNetwork();
    pass(15s);
    EXPECT_TRUE(logged("tunnel carries"));
    EXPECT_EQ(world.vpn.starts.size(), 1);

    // The same change of network now meets a silent tunnel, and only this one costs a start.
    carriesTraffic = false;
    moveToOtherNetwork();
    ASSERT_TRUE(passUntilReplaced(10s));
    EXPECT_EQ(events("endpoint_failover").last().detail, "network_change");
}

TEST_F(Traffic, ASwitchOffEndsAllMovesAtAnyMoment)
{
    learnEntries();
    carriesTraffic = false;
    bool inWidget = false;
    // The moments lie close together around 3, 6 and 20 seconds, so that a switch-off can fall
    // just before, on or after a step. They must stay in ascending order, since entries are not
    // switched on again once a moment exceeds 10.
    for (const double moment : {0.0, 1.0, 2.75, 3.0, 3.25, 3.5, 6.0, 6.25, 13.0, 19.75, 20.0, 20.25, 20.5}) {
        // With entries the check after the connect moves, without them the one for a dead location.
        if (moment > 10) {
            VPNEntries::shared().clear();
            VPNEntries::shared().enabled = false;
        }
        (void)press();
        pass(Seconds(moment));
        // The assignment is intended: it flips the flag, so the widget and the app take turns,
        // starting with the widget.
        if ((inWidget = !inWidget))
            switchInWidget(false);
        else
            vpn().disconnect(true);
        // Lets work already under way finish before the starts are counted; any start after that
        // is a move that outlived the switch-off.
        drain();
        const auto starts = world.vpn.starts.size();
        pass(100s, 10s);
        ASSERT_EQ(world.vpn.starts.size(), starts) << moment;
        ASSERT_EQ(shown(), VPNStatus::disconnected) << moment;
        ASSERT_EQ(DesiredState::get(), false) << moment;
        ASSERT_FALSE(vpn().showConnectFailedSheet.get()) << moment;
    }
}

} // namespace
