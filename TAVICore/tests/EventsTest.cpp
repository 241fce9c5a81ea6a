#include "Platform/files/Files.h"
#include "Platform/http/URLError.h"
#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/events/AcquisitionAttribution.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVICore/testing/TakenEvents.h"

#include <gtest/gtest.h>

TEST(EventsTest, WaitForTheServiceAndSurviveARestart)
{
    TestWorld world;
    auto &queue = ClientEventQueue::shared();
    queue.seriesId = "series";
    Program::shared().startedAt = world.clock.uptime();
    world.advance(2s);
    Telemetry::screen("launch");
    Telemetry::screen("settings");
    Telemetry::screen("settings");
    Telemetry::sessionEnd();
    world.advance(1s);

    ClientEventQueue restarted;
    const auto &events = restarted.waiting();
    ASSERT_EQ(events.size(), 2);
    EXPECT_EQ(events[0].event, "screen_view");
    EXPECT_EQ(events[0].context["screen"], "settings");
    EXPECT_EQ(events[0].clientTs, qint64(TestClock::start + 2) * 1000);
    EXPECT_EQ(events[0].clientElapsedMs, 2000);
    EXPECT_EQ(events[0].seriesId, "series");
    EXPECT_EQ(events[0].build, Program::shared().build);
    EXPECT_EQ(events[1].detail, "settings");
    EXPECT_EQ(events[1].reason, std::nullopt);
}

TEST(EventsTest, AreUploadedOnceAndKeptWhenThatFails)
{
    const RecordedLog log;
    TestWorld world;
    auto &queue = ClientEventQueue::shared();
    QStringList sent;
    bool isOnline = false;
    queue.upload = [&](QList<ClientEventQueue::Event> events) -> Task<> {
        co_await sleep(1s);
        if (!isOnline)
            throw URLError(URLError::NotConnectedToInternet);
        for (const auto &event : events)
            sent << event.event;
    };
    queue.track({.event = "a"});
    queue.track({.event = "b"});
    world.advance(5s);
    EXPECT_TRUE(sent.isEmpty());
    isOnline = true;
    queue.track({.event = "c"});
    world.advance(0.5s);
    queue.track({.event = "d"});
    world.advance(5s);
    EXPECT_EQ(sent, QStringList({"a", "b", "c", "d"}));
    EXPECT_TRUE(ClientEventQueue().waiting().isEmpty());
}

TEST(EventsTest, OnlyTheNewestAreKept)
{
    TestWorld world;
    auto &queue = ClientEventQueue::shared();
    QStringList sent;
    queue.upload = [&](QList<ClientEventQueue::Event> events) -> Task<> {
        co_await sleep(1s);
        sent << events.first().event << events.last().event;
    };
    for (int i = 0; i < 1002; ++i)
        queue.track({.event = QString::number(i)});
    EXPECT_EQ(queue.waiting().first().event, "2");
    settle();
    // Three more push out three of those under way; the rest of them must still go, and these stay.
    for (int i = 1002; i < 1005; ++i)
        queue.track({.event = QString::number(i)});
    world.advance(11s);
    EXPECT_EQ(sent.first(4), QStringList({"2", "101", "102", "201"}));
    EXPECT_EQ(sent.last(4), QStringList({"902", "1001", "1002", "1004"}));

    for (int i = 0; i < 52; ++i)
        queueClientEvent({.key = QString::number(i)});
    const auto pending = takenEvents();
    EXPECT_EQ(pending.size(), 50);
    EXPECT_EQ(pending.first()["key"], "2");
}

TEST(EventsTest, NothingIsRecordedWithoutTelemetry)
{
    TestWorld world;
    Program::shared().settings = {{"Telemetry", "no"}};
    ClientEventQueue::shared().track({.event = "a"});
    EXPECT_TRUE(ClientEventQueue::shared().waiting().isEmpty());
}

TEST(EventsTest, AnomaliesAreLoggedAndHandedOn)
{
    const RecordedLog log;
    TestWorld world;
    QString told;
    AnomalyReporter::shared().sink = [&](const QString &name, const auto &fields) { told = name + fields["path"]; };
    AnomalyReporter::report("refused", {{"path", "repair"}, {"code", "7"}});
    AnomalyReporter::report("plain");
    EXPECT_EQ(log.lines(),
              QStringList({"error Auth: ANOMALY refused code=7 path=repair", "error Auth: ANOMALY plain"}));
    EXPECT_EQ(told, "plain");
}

TEST(EventsTest, ErrorsHaveShortNames)
{
    struct Unparsed : std::exception, HasReason {
        QString reason() const override { return "config_unparsed"; }
    };
    EXPECT_EQ(ClientEventQueue::reason(std::make_exception_ptr(Unparsed())), "config_unparsed");
    EXPECT_EQ(ClientEventQueue::reason(std::make_exception_ptr(URLError(URLError::DNSLookupFailed))), "dns");
    EXPECT_EQ(ClientEventQueue::reason(std::make_exception_ptr(TimedOut())), "timeout");
    EXPECT_EQ(ClientEventQueue::reason(std::make_exception_ptr(7)), "other");
}

TEST(EventsTest, OnlyApplesOwnFailuresAreApples)
{
    const auto closed = std::make_exception_ptr(AppleSignInError(AppleSignInError::Cancelled));
    const auto broken = std::make_exception_ptr(AppleSignInError(AppleSignInError::Failed));
    const auto other = std::make_exception_ptr(URLError(URLError::Cancelled));
    EXPECT_TRUE(AuthTelemetry::isUserCancelled(closed));
    EXPECT_FALSE(AuthTelemetry::isUserCancelled(broken));
    EXPECT_FALSE(AuthTelemetry::isUserCancelled(other));
    EXPECT_TRUE(AuthTelemetry::isAppleDoorFailure(broken));
    EXPECT_FALSE(AuthTelemetry::isAppleDoorFailure(other));
}

TEST(EventsTest, ACampaignIsToldOnce)
{
    const RecordedLog log;
    TestWorld world;
    auto &attribution = AcquisitionAttribution::shared();
    QStringList sent;
    bool isOnline = false;
    attribution.send = [&](QString token, QString deviceId) -> Task<> {
        if (!isOnline)
            throw URLError(URLError::NotConnectedToInternet);
        sent << token + " " + deviceId;
        co_return;
    };
    await(attribution.run("device"));
    Program::shared().settings = {{"AttributionToken", "spring"}};
    for (const bool online : {false, true, true}) {
        isOnline = online;
        await(attribution.run("device"));
    }
    EXPECT_EQ(sent, QStringList("spring device"));
}

TEST(EventsTest, OutliveAQuitAMalformedNeighbourAndAFailedHandOver)
{
    TestWorld world;
    Files::replace(Files::shared().library() + "/client-events.json", R"([{"event":7},{"event":"old"}])");
    ClientEventQueue().track({.event = "session_end"});
    EXPECT_EQ(ClientEventQueue().waiting().size(), 2);

    queueClientEvent({.key = "moved"});
    EXPECT_ANY_THROW(takePendingClientEvents([](const auto &) { throw std::runtime_error("died"); }));
    EXPECT_EQ(takenEvents().size(), 1);
}

TEST(EventsTest, NameTheErrorsOfTheService)
{
    const auto reason = [](auto error) { return reasonOf(std::make_exception_ptr(error)); };
    EXPECT_EQ(reason(APIError::httpError(503)), "http_503");
    EXPECT_EQ(reason(APIError::deviceLimitReached(3, 3)), "device_limit_reached");
    EXPECT_EQ(reason(APIError::networkError(std::make_exception_ptr(URLError(URLError::TimedOut)))), "timeout");
}
