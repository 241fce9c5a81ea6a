#include "ZuriruExt/tests/ProviderFixture.h"

#include "Platform/files/Files.h"
#include "TAVICore/catalogue/EntryProbe.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "ZuriruExt/watch/ResolverProbes.h"

#include <QTcpServer>
#include <QTcpSocket>

namespace {

class RunningTunnelTest : public ProviderFixture {
protected:
    void giveUp(const std::optional<EnginePlugin::Error> &error = {})
    {
        engine.listener->gaveUp(error);
        settle();
    }
    void setPath(NetworkPath::Status status, QList<NetworkPath::Interface> interfaces = {})
    {
        world.network.path = {status, std::move(interfaces)};
        settle();
    }

    const NetworkPath::Interface wifi{"lo", NetworkInterface::Type::WiFi};
    const NetworkPath::Interface cellular{"lo", NetworkInterface::Type::Cellular};
};

using enum NetworkPath::Status;

} // namespace

TEST_F(RunningTunnelTest, AnswersTheMessagesThatItKnows)
{
    EXPECT_EQ(await(provider.handleMessage("ping")), "pong");
    EXPECT_EQ(parseJson(await(provider.handleMessage("getStats")).value())["status"], "connected");
    for (const auto *message : {"getBypassStatus", "", "\xff"})
        EXPECT_FALSE(await(provider.handleMessage(message)));

    const EntryProbe::Target stored{QString("127.0.0.1:%1").arg(service.port()), "api.example"};
    VPNEntries::shared().save({.entries = {{.id = 1, .name = stored.name, .addresses = {stored.address}}}});
    const auto reply = await(provider.handleMessage(EntryProbe::message({{"127.0.0.1:22", "api.example"}, stored})));
    const auto answers = EntryProbe::answers(reply.value()).value();
    ASSERT_EQ(answers.size(), 1);
    EXPECT_TRUE(answers[0].ok);
}

TEST_F(RunningTunnelTest, AStopWritesWhatWasCountedAndLeavesNothingRunning)
{
    const auto stale = *AppGroup::file("connection_info.dat");
    ASSERT_FALSE(raise());
    Files::replace(stale, "x");
    world.advance(30s);
    EXPECT_FALSE(QFile::exists(stale));
    engine.listener->dnsEvent(R"({"type":"blocked","ads":3})");
    settle();
    lower();
    EXPECT_FALSE(engine.isRunning);
    EXPECT_EQ(DNSProtectionDayStore::lastDays(1).first().counts[DNSProtectionCategory::ads], 3);

    TunnelConfigFile::remove();
    EXPECT_TRUE(raise());
    Files::replace(stale, "x");
    const auto logged = log.lines().size();
    setPath(Unsatisfied);
    world.advance(1h);
    EXPECT_EQ(log.lines().size(), logged);
    EXPECT_TRUE(QFile::exists(stale));
}

TEST_F(RunningTunnelTest, WhenTheEngineGivesUpTheFallWaitsForAReplacement)
{
    answerAsks(replacement());
    ASSERT_FALSE(raise());
    engine.listener->gaveUp({});
    ASSERT_TRUE(waitUntil([this] { return !host.cancels.isEmpty(); }));
    EXPECT_EQ(PendingAssignment::stored().value().config, assigned);
    EXPECT_EQ(ZuriruFailRecord::last()->reason, "session_lost");
    EXPECT_TRUE(reported({{"action", "session_lost"}}));
    world.advance(10s);
    EXPECT_EQ(host.cancels, QStringList{"The engine has lost the tunnel"});
}

TEST_F(RunningTunnelTest, ASlowAskHoldsTheFallForEightSecondsAndSparesTheNextTunnel)
{
    auto slow = replacement();
    slow.delay = 9s;
    answerAsks(slow);
    ASSERT_FALSE(raise());
    giveUp();
    ASSERT_TRUE(waitUntil([this] { return asks() > 0; }));
    world.advance(7.9s);
    EXPECT_TRUE(host.cancels.isEmpty());
    EXPECT_TRUE(host.isReasserting) << "it must not pass for up, or even for a tunnel that has stood";
    world.advance(0.2s);
    EXPECT_EQ(host.cancels.size(), 1);

    lower();
    ASSERT_FALSE(raise());
    world.advance(1s);
    EXPECT_TRUE(waitUntil([] { return PendingAssignment::stored().has_value(); }));
    settle();
    EXPECT_EQ(host.cancels.size(), 1);
}

TEST_F(RunningTunnelTest, APlannedFallOrOneWithAnErrorAsksNobody)
{
    answerAsks({.silent = true});
    ASSERT_FALSE(raise());
    giveUp(refusal);
    lower();
    ASSERT_FALSE(raise());
    PlannedTeardown::mark();
    giveUp();
    EXPECT_EQ(host.cancels, QStringList({"Connection refused", "no error"}));
    EXPECT_FALSE(ZuriruFailRecord::last());
}

TEST_F(RunningTunnelTest, TheServiceChannelIsReportedFromItsRiseToItsCut)
{
    TunnelConfigFile::write(channel);
    PendingAssignment::store(assigned, "poll");
    ASSERT_FALSE(raise());
    EXPECT_EQ(setting("hostname"), R"("channel.example")");
    EXPECT_TRUE(reported({{"stage", "raised"}}));
    world.advance(60s);
    EXPECT_TRUE(reported({{"stage", "alive"}, {"elapsedSec", 60}}));
    EXPECT_EQ(AppliedNode::host(), "");
    EXPECT_FALSE(ZuriruConnectResult::last());
    lower();
    EXPECT_TRUE(reported({{"stage", "closed"}, {"reason", "stop_1"}}));
    EXPECT_FALSE(isServiceChannelUp());

    TunnelConfigFile::write(channel);
    ASSERT_FALSE(raise());
    world.clock.jump(serviceChannelWindow);
    world.advance(20s);
    EXPECT_EQ(host.cancels, QStringList{"VPN unavailable"});
}

TEST_F(RunningTunnelTest, TheServiceChannelIsNotLeftByTheStopThatMakesWayForIt)
{
    ASSERT_FALSE(raise());
    TunnelConfigFile::write(channel, {"10.1.2.0/24"});
    lower();
    EXPECT_EQ(serviceChannelRoutes(channel), QStringList{"10.1.2.0/24"});
}

TEST_F(RunningTunnelTest, ATunnelIsUsableByWhatComesInAndItsEntryGoodByMore)
{
    storeEntries();
    TunnelConfigFile::write(entryLink(1));
    engine.received = 1'000'000;
    ASSERT_FALSE(raise());
    ZuriruEntryRecord::writeLastEntry({"198.51.100.1:443", 9});
    engine.received = 100;
    world.advance(2.7s);
    engine.received += 8192;
    world.advance(0.5s);
    const auto verdict = ZuriruConnectResult::take().value();
    EXPECT_EQ(verdict.result + " " + verdict.host, "usable n1.example");
    EXPECT_EQ(verdict.seconds, 3);
    EXPECT_EQ(verdict.inBytes, 8192) << "counted from the reset of the counters";
    EXPECT_EQ(verdict.entry->pingMs, 9);

    engine.received += 65536;
    world.advance(16s);
    EXPECT_TRUE(VPNEntries::shared().goodKeys("wifi").isEmpty());
    world.advance(1s);
    EXPECT_EQ(VPNEntries::shared().goodKeys("wifi"), QStringList{"1|198.51.100.1:443|h2"});
}

TEST_F(RunningTunnelTest, ATunnelThatOnlySendsHasNoTraffic)
{
    ASSERT_FALSE(raise());
    engine.sent = 100'000;
    engine.received = 8191;
    world.advance(11.7s);
    EXPECT_FALSE(ZuriruConnectResult::last());
    world.advance(0.5s);
    const auto verdict = ZuriruConnectResult::take().value();
    EXPECT_EQ(verdict.result + " " + *verdict.reason, "no_traffic no_first_byte");
    EXPECT_EQ(verdict.outBytes, 100'000);
    engine.received = 100'000;
    world.advance(5s);
    EXPECT_FALSE(ZuriruConnectResult::last());
}

TEST_F(RunningTunnelTest, ReassertsForAsLongAsTheNetworkIsLost)
{
    ASSERT_FALSE(raise());
    settle();
    setPath(RequiresConnection, {cellular});
    EXPECT_TRUE(host.isReasserting);
    world.advance(0.4s);
    EXPECT_FALSE(host.isReasserting);

    setPath(Satisfied, {wifi});
    setPath(Unsatisfied);
    world.advance(10min);
    EXPECT_TRUE(host.isReasserting) << "the change just before must not clear it";
    EXPECT_FALSE(hasLogged("Liveness probe"));

    provider.sleep();
    EXPECT_TRUE(engine.isAsleep);
    setPath(Satisfied, {wifi});
    world.advance(10min);
    EXPECT_TRUE(host.isReasserting);
    EXPECT_FALSE(hasLogged("Liveness probe"));
    provider.wake();
    settle();
    EXPECT_FALSE(engine.isAsleep);
    EXPECT_FALSE(host.isReasserting) << "the network came back during the sleep";
}

TEST_F(RunningTunnelTest, ATunnelThatStaysDeadIsRebuiltAndThenGivenUp)
{
    for (int run = 0; run < 3; ++run) {
        ASSERT_FALSE(raise());
        world.advance(100s);
        ASSERT_TRUE(waitUntil([&] { return host.cancels.size() > run; }));
        lower();
    }
    EXPECT_EQ(host.cancels, QStringList(3, "The tunnel is up but carries no traffic"));
    EXPECT_EQ(raise().value().code, -4);
    EXPECT_TRUE(LivenessGiveUp::at());

    DesiredState::set(true, "widget");
    EXPECT_FALSE(raise());
    EXPECT_FALSE(LivenessGiveUp::at() || LivenessGiveUp::disarmAskedAt()) << "it would end the new tunnel";
}

TEST_F(RunningTunnelTest, OnlyAnAnswerToItsOwnQueryProvesTheTunnel)
{
    QTcpServer resolver;
    ASSERT_TRUE(resolver.listen(QHostAddress::LocalHost));
    engine.port = resolver.serverPort();
    std::function<QByteArray(QByteArray)> answer;
    QByteArray query;
    QObject::connect(&resolver, &QTcpServer::newConnection, [&] {
        auto *socket = resolver.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [&, socket] {
            query = socket->readAll();
            socket->write(answer(query));
            socket->disconnectFromHost();
        });
    });
    const auto isProvedBy = [&](auto reply) {
        answer = reply;
        return await(ResolverProbes::askThroughZuriru("8.8.8.8"));
    };
    const auto noSuchName = [](QByteArray bytes) { return bytes.replace(4, 2, "\x81\x83"); };
    ASSERT_FALSE(raise());

    EXPECT_TRUE(isProvedBy(noSuchName));
    EXPECT_EQ(qFromBigEndian<quint16>(query.constData()), query.size() - 2);
    EXPECT_TRUE(query.endsWith(QByteArray("\7example\3com\0\0\1\0\1", 17)));
    EXPECT_FALSE(isProvedBy([](const QByteArray &bytes) { return bytes; })) << "an echo";
    EXPECT_FALSE(isProvedBy([&](const QByteArray &bytes) { return noSuchName(bytes).first(4); })) << "cut short";
    EXPECT_FALSE(isProvedBy([&](QByteArray bytes) {
        bytes[3] = char(bytes[3] + 1);
        return noSuchName(bytes);
    })) << "another's";
}
