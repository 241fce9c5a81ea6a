/*
 * Checks what the app reports about its use to the test server, and when. The first fixture drives
 * the shared event queue and stage reporter against a server whose answers a test can set by path;
 * the second goes through whole connections on simulated time. Sending depends on the consent
 * default, so tests fill the queues, give consent or flush, and then count the requests that
 * arrived.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/connection/config/DataIntegrityMonitor.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/reports/DeviceHeartbeat.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/telemetry/AnalyticsService.h"
#include "TAVIONE/telemetry/StageReporter.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIONE/tests/NoticesFixture.h"

// Sets the stored flag and also switches collection on. Tests that need to decide themselves when
// a flush runs set only the default.
static void consent()
{
    Defaults::standard().set("hasGivenDataConsent", true);
    HostedManager::shared().enableAnalyticsCollection();
}

namespace {

class TelemetryTest : public NoticesFixture {
protected:
    TelemetryTest() { Program::shared().settings["EventsURL"] = server.url("/events"); }

    static void track(int count)
    {
        for (int i = 0; i < count; ++i)
            ClientEventQueue::shared().track({.event = "e"});
    }
    static qsizetype waiting() { return ClientEventQueue::shared().waiting().size(); }
};

// The same fixture under its own name, which makes these tests a separate suite.
class ConnectionTelemetryTest : public ConnectionTest {};

} // namespace

TEST_F(TelemetryTest, NothingLeavesBeforeTheConsent)
{
    HostedManager::shared().configure();
    AnalyticsService::logAuthSuccess("email");
    // With the one event queued before them these make 150, which later leave as batches of 100
    // and 50.
    track(149);
    // Both flushes are awaited, so the empty request list proves that they held back, not that
    // they had yet to run.
    await(StageReporter::shared().flush());
    await(ClientEventQueue::shared().flush());
    EXPECT_TRUE(server.requests.isEmpty());

    consent();
    ASSERT_TRUE(waitUntil([&] { return waiting() == 0 && !sent("/onboarding/stage").isEmpty(); }));
    EXPECT_EQ(sent("/onboarding/stage")[0]["stage"], "signin_email");
    ASSERT_EQ(sent("/events").size(), 2);
    EXPECT_EQ(sent("/events")[0]["events"].toArray().size(), 100);
    EXPECT_EQ(sent("/events")[1]["events"].toArray().size(), 50);
}

TEST_F(TelemetryTest, MalformedEventsAreDroppedAndOthersRestAMinute)
{
    consent();
    // A 422 empties the queue although the server refused the event; sending it again could not
    // succeed.
    answers["/events"] = {.status = 422};
    track(1);
    ASSERT_TRUE(waitUntil([] { return waiting() == 0; }));

    answers["/events"] = {.status = 429};
    track(1);
    // The clock may move only once the pause has begun, or the 59 seconds below would be measured
    // from the wrong moment.
    ASSERT_TRUE(waitUntil([&] { return logged("wait for a better moment"); }));
    answers.clear();
    world.advance(59s);
    track(1);
    await(ClientEventQueue::shared().flush());
    EXPECT_EQ(waiting(), 2);
    // The sixtieth second ends the pause. Both waiting events share one request, the third after
    // those answered with 422 and 429.
    world.advance(1s);
    EXPECT_TRUE(waitUntil([] { return waiting() == 0; }));
    EXPECT_EQ(sent("/events").size(), 3);
}

TEST_F(TelemetryTest, StagesGoOutOnceAndInOrderAcrossRestarts)
{
    const auto path = "/onboarding/stage";
    for (const auto *stage : {"a", "b", "a"})
        StageReporter::shared().report(stage);
    settle();
    Defaults::standard().set("hasGivenDataConsent", true);
    // None of these answers removes a stage: "a" stays at the head and is sent again, and "b"
    // never overtakes it.
    for (const int status : {500, 408, 429}) {
        answers[path] = {.status = status};
        await(StageReporter::shared().flush());
        EXPECT_EQ(sent(path).last()["stage"], "a");
    }
    server.requests.clear();
    answers[path] = {.status = 422};
    // A second reporter has only the stored queue to start from, as after a restart. The 422 drops
    // "a" and lets "b" follow; reporting "a" again sends nothing, so stages already dealt with are
    // remembered too.
    StageReporter nextRun;
    await(nextRun.flush());
    nextRun.report("a");
    await(nextRun.flush());
    ASSERT_EQ(sent(path).size(), 2);
    EXPECT_EQ(sent(path)[1]["stage"], "b");
    EXPECT_EQ(Defaults::standard().get<QByteArray>("stage_reporter_queue_v1"), "[]");
}

TEST_F(TelemetryTest, WhatWaitsStaysWhenTelemetryIsSwitchedOff)
{
    const TestWorld later;
    // Replaces all settings, including the events address from the constructor. The base address
    // still leads to the test server, so a stray request would be counted.
    Program::shared().settings = {{"Telemetry", "no"}, {"APIBaseURL", server.url("")}};
    Defaults::standard().set("stage_reporter_queue_v1", QByteArray(R"(["a"])"));
    Defaults::standard().set("hasGivenDataConsent", true);
    await(StageReporter::shared().flush());
    EXPECT_EQ(server.arrivals, 0);
}

TEST_F(ConnectionTelemetryTest, AConnectionIsCountedOnceItHasHeld)
{
    const auto count = [] { return Defaults::standard().get("rating.connections_count", 0); };
    ASSERT_TRUE(connect());
    EXPECT_TRUE(logged("Analytics: vpn_connect_attempted"));
    ASSERT_TRUE(passUntil([] { return !DeviceHeartbeat::isDue(); }));
    vpn().disconnect(true);
    // Long enough for a count left pending by the ended connection to show itself.
    pass(40s, 2s);
    EXPECT_EQ(count(), 0);

    ASSERT_TRUE(connect());
    pass(32s, 2s);
    EXPECT_EQ(count(), 1);
    // One heartbeat for both connections, as it was no longer due at the second.
    EXPECT_EQ(service.asked("/device/heartbeat"), 1);
    vpn().disconnect(true);
    // The number is left open after its first digit, so 32 matches as well as 33.
    EXPECT_TRUE(logged(R"(vpn_disconnect {"duration_sec":3)"));
}

TEST_F(ConnectionTelemetryTest, WhatIsMissingIsFetchedAndNothingElse)
{
    vpn();
    auto &monitor = DataIntegrityMonitor::shared();
    // A refused config neither raises the device limit block during this check nor keeps the
    // locations from being fetched.
    service.troubles = {{.path = "/vpn/config", .status = 403, .code = "device_limit"}};
    outcome(monitor.check("foreground"));
    EXPECT_FALSE(vpn().deviceLimitBlock.get());
    EXPECT_FALSE(storedPersonalConfig());
    EXPECT_FALSE(VPNLocationService::shared().locations().isEmpty());

    service.troubles.clear();
    monitor.start();
    pass(1800s, 600s);
    ASSERT_TRUE(passUntil([] { return storedPersonalConfig() && hasStoredEntriesBlock(); }));
    // Taken once both are stored; an unchanged sum shows that a further check asks for neither.
    const auto asked = service.asked("/vpn/config") + service.asked("/vpn/locations");
    outcome(monitor.check("foreground"));
    EXPECT_EQ(service.asked("/vpn/config") + service.asked("/vpn/locations"), asked);
}
