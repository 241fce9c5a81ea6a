#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/notifications/NotificationPendingRecord.h"
#include "TAVIONE/tests/ConnectionTest.h"

using ConnectReportsTest = ConnectionTest;

TEST_F(ConnectReportsTest, OneSeriesHoldsAllAttemptsOfAPress)
{
    world.vpn.failingStarts = {VPNError(VPNError::connectionFailed, "Refused")};
    ASSERT_TRUE(connect());
    pass(10s);
    ASSERT_EQ(events("connect_series").size(), 1);
    const auto series = events("connect_series").first();
    EXPECT_EQ(series.result, "connected");
    EXPECT_EQ(series.context["steps"], 2);
    EXPECT_EQ(series.context["net"], "wifi");

    const auto outcomes = events("connect_outcome");
    ASSERT_EQ(outcomes.size(), 2);
    EXPECT_EQ(outcomes[0].detail, "failed");
    EXPECT_EQ(outcomes[0].context["sysErr"], "VPNErrorDomain:3");
    EXPECT_EQ(outcomes[0].seriesId, series.seriesId);
    EXPECT_EQ(outcomes[1].detail, "personal");
    EXPECT_EQ(outcomes[1].context["seriesId"], *series.seriesId);
    EXPECT_FALSE(ClientEventQueue::shared().seriesId);
}

TEST_F(ConnectReportsTest, AFailureIsExplainedByTheTunnelsRecordOrElseByTheCut)
{
    using Cut = ConnectBurst::Cut;
    const struct {
        const char *stage;
        /// The record's age at the attempt's start.
        double age;
        std::optional<Cut> cut;
        const char *reason, *reportedStage;
    } cases[]{
        {"start_gate", 5, {}, "none_recorded", "zuriru"},
        {"start_gate", 0.5, Cut{Cut::user}, "cancelled_by_user", "start_gate"},
        {"dns", -1, Cut{Cut::user}, "recorded", "dns"},
        {"start_gate", 5, Cut{Cut::app, "stuck_connecting"}, "timeout", "zuriru"},
        {"tcp", 5, Cut{Cut::app, "no_path"}, "recorded", "tcp"},
    };
    for (const auto &one : cases) {
        ZuriruFailRecord::write("recorded", one.stage, "text");
        vpn().recovery().burst = {.attemptStartedAt = world.clock.now() + one.age, .cut = one.cut};
        vpn().reporter().reportConnectFailed("disconnected");
        const auto result = events("vpn_connect_result").last();
        EXPECT_EQ(result.reason, one.reason);
        EXPECT_EQ(result.context["stage"], one.reportedStage) << one.reason;
    }
}

TEST_F(ConnectReportsTest, TheCallersFactsReplaceAndAllOthersFillGaps)
{
    vpn().traffic().lastTrafficCheckFields = {{"inBytes", 1}, {"trafficCheck", "ok"}};
    vpn().reporter().reportConnectResult(
        {.result = "no_traffic", .fields = {{"net", "mine"}, {"inBytes", 2}, {"relayId", 7}}, .seconds = 2.25s});
    const auto event = events("vpn_connect_result").last();
    EXPECT_FALSE(event.detail);
    const QJsonObject expected{
        {"net", "mine"}, {"inBytes", 2}, {"trafficCheck", "ok"}, {"seconds", 2.3}, {"relayPhase", "first_byte"}};
    for (const auto &key : expected.keys())
        EXPECT_EQ(event.context[key], expected[key]) << key.toStdString();
}

TEST_F(ConnectReportsTest, TheTunnelsOwnVerdictIsToldOnce)
{
    ZuriruConnectResult{.result = "usable", .at = world.clock.now() - 4.9, .host = "node", .inBytes = 9000}.store();
    vpn().reporter().reportExtensionConnectResult();
    vpn().reporter().reportExtensionConnectResult();
    const auto results = events("vpn_connect_result");
    ASSERT_EQ(results.size(), 1);
    EXPECT_EQ(results.first().context["source"], "extension");
    EXPECT_EQ(results.first().context["ageSec"], 4);
    EXPECT_FALSE(results.first().context.contains("outBytes"));
}

TEST_F(ConnectReportsTest, AnEndedSessionSaysHowLongItWasAndWhoEndedIt)
{
    ASSERT_TRUE(connect());
    pass(10s);
    const auto memory = [this](const QString &file, double startedAgo) {
        const auto ago = [this](double seconds) {
            return QDateTime::fromSecsSinceEpoch(qint64(world.clock.now() - seconds), Qt::UTC).toString(Qt::ISODate);
        };
        const QJsonObject record{{"version", "1"},           {"running", true},     {"started", ago(startedAgo)},
                                 {"updated", ago(0)},        {"samples", 3},        {"footprintMB", 9},
                                 {"peakFootprintMB", 12.25}, {"minAvailableMB", -1}};
        Files::replace(*AppGroup::file(file), QJsonDocument(record).toJson());
    };
    memory("xray_mem.json", 200);
    memory("tt_mem.json", 100);
    markZuriruStopped(int(StopReason::userInitiated));
    vpn().disconnect(true);
    pass(5s);
    ASSERT_EQ(events("zuriru_ended").size(), 1);
    auto facts = events("zuriru_ended").first().context;
    EXPECT_GE(facts.take("sessionSec").toInt(), 10);
    EXPECT_EQ(facts,
              QJsonObject({{"disconnectBy", "user"},
                           {"stopReason", "userInitiated"},
                           {"sysErr", "none"},
                           {"memMode", "tt"},
                           {"peakMB", 12.3},
                           {"memSamples", 3}}));

    ASSERT_TRUE(connect());
    markZuriruStarted();
    world.vpn.killExtension();
    settle();
    EXPECT_EQ(events("zuriru_ended").last().context["stopReason"], "unclean");
}

TEST_F(ConnectReportsTest, WaitingNotificationsAreTakenOnceAndDamagedListsHarmNothing)
{
    constexpr auto key = "nse_pending_notifications";
    AppGroup::defaults().set(key, QByteArray(R"([{"title": "T", "body": "B", "campaignId": null, "timestamp": 1.5}])"));
    EXPECT_EQ(drainPendingNotificationRecords().size(), 1);
    EXPECT_TRUE(drainPendingNotificationRecords().isEmpty());

    AppGroup::defaults().set(key, QByteArray("[{"));
    Defaults::standard().set("cachedServers", QByteArray("[{"));
    EXPECT_TRUE(drainPendingNotificationRecords().isEmpty());
    EXPECT_TRUE(vpn().servers->isEmpty());
}
