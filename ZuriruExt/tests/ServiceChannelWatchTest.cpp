#include "ZuriruExt/channel/ServiceChannelWatch.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/testing/AssigningServiceTest.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "ZuriruExt/channel/VPNTransition.h"

namespace {

class ServiceChannelWatchTest : public AssigningServiceTest {
protected:
    void raise(const QString &config)
    {
        TunnelConfigFile::write(config);
        serviceChannelCapCheck(config);
        watch.emplace(config, log, [this] { ++cancels; });
    }

    /// Waits for so many reports, which come in any order, and gives them in that of the alphabet.
    QStringList reports(int count)
    {
        QStringList reports;
        waitUntil([&] {
            for (const auto &request : std::exchange(service.requests, {})) {
                const auto record = QJsonDocument::fromJson(request.body.value_or("")).object().toVariantMap();
                QStringList facts;
                for (const auto *key : {"event", "stage", "action", "reason", "elapsedSec", "cred"})
                    facts << record[key].toString();
                if (request.url.endsWith("/telemetry/vpn-transition"))
                    reports << facts.join(' ').simplified() + (record.contains("sessionId") ? " session" : "");
            }
            return reports.size() >= count;
        });
        reports.sort();
        return reports;
    }

    int cancels = 0;
    std::optional<ServiceChannelWatch> watch;
};

} // namespace

TEST_F(ServiceChannelWatchTest, TheChannelFetchesThePersonsConfigurationAndHandsOver)
{
    answers["/list"].status = 500;
    raise(channel);
    world.advance(79s);
    EXPECT_EQ(lines, QStringList());
    world.advance(1s);
    EXPECT_EQ(reports(1), QStringList{"service-channel selffetch ok k1 session"});

    world.advance(220s);
    EXPECT_EQ(cancels, 0);
    world.advance(20s);
    EXPECT_EQ(reports(2),
              (QStringList{"layer-fire watchdog swap 320", "service-channel closed bundle_deadline 320 k1 session"}));
    EXPECT_EQ(appGroupZuriruConfig(), assigned);
    world.advance(1h);
    EXPECT_EQ(cancels, 1);
}

TEST_F(ServiceChannelWatchTest, AChannelThatFetchedNothingIsCut)
{
    answers["/vpn/config"].raw = "";
    raise(channel);
    world.advance(80s);
    for (const auto *said : {"attempt 1 failed", "attempt 2 failed"}) {
        waitUntil([&] { return hasLogged(said); });
        world.advance(0.5s);
    }
    waitUntil([&] { return hasLogged("after 3 attempts (ip=dns)"); });

    world.advance(240s);
    EXPECT_EQ(lines.filter("fetching through").size(), 1);
    EXPECT_EQ(reports(2),
              (QStringList{"layer-fire watchdog refuse 320 k1 session",
                           "service-channel closed no_personal_config 320 k1 session"}));
    EXPECT_EQ(cancels, 1);
    EXPECT_FALSE(isServiceChannelUp());
}

TEST_F(ServiceChannelWatchTest, TheWindowEndsThoughItsMarksWereCleared)
{
    cachePersonalConfig(assigned);
    raise(channel);
    world.advance(100s);
    handOverToPersonalConfig(assigned);
    world.advance(220s);
    EXPECT_EQ(cancels, 1);

    raise(assigned);
    world.advance(1h);
    EXPECT_EQ(cancels, 1);
}

TEST_F(ServiceChannelWatchTest, AHandOverThatCannotBeWrittenDownSparesThePersonsTunnel)
{
    cachePersonalConfig(assigned);
    ServiceChannelMarks::update([](ServiceChannelMarks &marks) { marks = {true, Clock::shared().now() - 400}; });
    ASSERT_TRUE(QDir().mkpath(*TunnelConfigFile::path()));
    watch.emplace(assigned, log, [this] { ++cancels; });
    world.advance(1min);
    EXPECT_EQ(cancels, 0);
}

TEST_F(ServiceChannelWatchTest, ReportsGoThroughTheTunnelWhileItIsTheChannel)
{
    // A request that must stay outside of the tunnel fails before it is sent: nothing leads out.
    APIHosts::shared().route = Route::OutsideTunnel;
    world.network.path = NetworkPath();
    // Not the loopback by its name, though it leads there.
    world.network.names["api.example"] = {QHostAddress::AnyIPv4};

    postVPNTransition({.event = "outside"});
    settle();
    TunnelConfigFile::write(channel);
    postVPNTransition({.event = "inside"});
    EXPECT_EQ(reports(1), QStringList{"inside k1"});
    EXPECT_EQ(service.arrivals, 1);
}
