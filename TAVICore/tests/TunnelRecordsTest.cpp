#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestServer.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/PhaseProbe.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"

#include <QTcpServer>
#include <QTcpSocket>

namespace {

class TunnelRecordsTest : public testing::Test {
protected:
    static QString at(quint16 port) { return QString("127.0.0.1:%1").arg(port); }
    static QString link(const QString &addresses, const QString &more = {})
    {
        return "trusttunnel://node.example:443?entry=7&addrs=" + addresses + more;
    }
    static QJsonValue probeState(const QString &address)
    {
        return ZuriruEntryRecord::lastEntryFacts()["entryProbe"].toObject().value(address);
    }

    TestWorld world;
    /// Nobody trusts its authority, and its name is another.
    const TestServer server{TestAuthority().issue({"other.example"})};
    const QString closed = at(1);
};

} // namespace

TEST_F(TunnelRecordsTest, ARunWithoutAStopIsReportedOnceAsADeath)
{
    markZuriruStarted();
    markZuriruStopped(1);
    EXPECT_EQ(lastCleanStopReason(), "1");
    markZuriruStarted();
    EXPECT_FALSE(lastCleanStopReason());
    EXPECT_EQ(takeUnreportedZuriruDeaths().count, 0);

    markZuriruStarted();
    markZuriruStarted();
    const auto deaths = takeUnreportedZuriruDeaths();
    EXPECT_EQ(deaths.count, 2);
    EXPECT_EQ(deaths.lastStopReason, "1");
    EXPECT_EQ(takeUnreportedZuriruDeaths().count, 0);

    markZuriruStopped(std::nullopt);
    EXPECT_FALSE(lastCleanStopReason()) << "a failed start doesn't inherit the reason of an older stop";
}

TEST_F(TunnelRecordsTest, AFailureKeepsNothingOfTheOneBefore)
{
    ZuriruFailRecord::write("tls_fail", "tls", QString(2000, 'x'), 40);
    EXPECT_EQ(ZuriruFailRecord::last()->text.size(), 1000);
    EXPECT_EQ(ZuriruFailRecord::last()->innerMs, 40);

    ZuriruFailRecord::recordStartRefusal("service_expired", false);
    EXPECT_EQ(ZuriruFailRecord::last()->text, "gate=service_expired origin=system");
    EXPECT_TRUE(ZuriruFailRecord::last()->isStartRefusal());
    EXPECT_FALSE(ZuriruFailRecord::last()->innerMs);
    ZuriruFailRecord::clear();
    EXPECT_FALSE(ZuriruFailRecord::last());
}

TEST_F(TunnelRecordsTest, AConnectResultIsTakenOnceAndReplacedWhole)
{
    ZuriruConnectResult{.result = "no_traffic", .reason = "no_first_byte", .entry = {{"192.0.2.1:443", 9, "a"}}}
        .store();
    const SelectedEntry bare{"192.0.2.2:443"};
    ZuriruConnectResult{.result = "usable", .inBytes = 5'000'000'000, .entry = bare}.store();
    const auto taken = ZuriruConnectResult::take();
    ASSERT_TRUE(taken);
    EXPECT_FALSE(taken->reason);
    EXPECT_EQ(taken->inBytes, 5'000'000'000);
    EXPECT_EQ(taken->entry, bare);
    EXPECT_FALSE(ZuriruConnectResult::take());
}

TEST_F(TunnelRecordsTest, TheMarkOfTheApplicationServesOneStartForAWhile)
{
    for (const auto &[age, counts] : {std::pair{44.9s, true}, {-0.5s, true}, {45.0s, false}, {-2.0s, false}}) {
        StartMarks::noteAppStart();
        world.clock.jump(age);
        EXPECT_EQ(StartMarks::takeAppStart(), counts) << age.count();
        EXPECT_FALSE(StartMarks::takeAppStart());
    }
}

TEST_F(TunnelRecordsTest, OnlyLiteralAddressesAreHintsAndOnlyASingleOneIsAStep)
{
    const auto several = link("1.2.3.4:443,,[2001:db8::1]:8443,::1:443,5.6.7.8:0,name.example:443");
    const auto hints = ZuriruEntryRecord::entryHints(several);
    ASSERT_TRUE(hints);
    EXPECT_EQ(hints->addresses, QStringList({"1.2.3.4:443", "[2001:db8::1]:8443"}));
    EXPECT_EQ(hints->sni, "node.example");
    EXPECT_FALSE(ZuriruEntryRecord::entryHints(link("name.example:443")));

    ZuriruEntryRecord::recordStartedEntry(link("1.2.3.4:443", "&protocol=http3"));
    EXPECT_EQ(ZuriruEntryRecord::startedStep(), "7|1.2.3.4:443|h3");
    ZuriruEntryRecord::recordStartedEntry(several);
    EXPECT_EQ(ZuriruEntryRecord::startedEntryId(), 7);
    EXPECT_FALSE(ZuriruEntryRecord::startedStep());
    ZuriruEntryRecord::recordStartedEntry("tt://ann:secret@own.example");
    EXPECT_FALSE(ZuriruEntryRecord::startedEntryId());
}

TEST_F(TunnelRecordsTest, ProbesAreDoneWhenTheLastAddressHasItsOutcome)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    const QStringList addresses{at(server.port()), closed, at(silent.serverPort()), closed};
    start(ZuriruEntryRecord::probeEntries(link(addresses.join(','))));
    const auto waiting = start(ZuriruEntryRecord::waitForEntryProbe());
    ASSERT_TRUE(waitUntil([&] { return probeState(addresses[0]) == "ok:0" && probeState(closed) == "fail:posix111"; }));
    world.advance(4.9s);
    EXPECT_EQ(probeState(addresses[2]), "pending");
    EXPECT_FALSE(waiting.isDone());
    world.advance(0.5s);
    EXPECT_EQ(probeState(addresses[2]), "timeout");
    EXPECT_TRUE(waiting.isDone());
    EXPECT_EQ(ZuriruEntryRecord::lastEntryFacts()["entryAddrCount"], 3);
}

TEST_F(TunnelRecordsTest, AProbeOfAnEarlierStartIsDropped)
{
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    start(ZuriruEntryRecord::probeEntries(link(at(silent.serverPort()))));
    settle();
    await(ZuriruEntryRecord::probeEntries(link(closed)));
    world.advance(6s);
    EXPECT_EQ(ZuriruEntryRecord::lastEntryFacts()["entryProbe"], QJsonObject({{closed, "fail:posix111"}}));
}

TEST_F(TunnelRecordsTest, ARelayIsReportedAsARouteAndNotAsTheEntry)
{
    VPNEntries::shared().save({.credentials = VPNEntriesCredentials{"user", "secret"}, .relays = {{3, closed}}});
    await(ZuriruEntryRecord::probeEntries(link(closed)));
    ZuriruEntryRecord::writeLastEntry({closed, 12});
    EXPECT_EQ(ZuriruEntryRecord::lastEntryFacts(),
              QJsonObject({{"entryAddrCount", 1},
                           {"entryProbeEntry", 7},
                           {"route", "via_ru"},
                           {"relayId", 3},
                           {"relayAddr", closed},
                           {"entryProbe", QJsonObject{{"entryId", 7}, {"ok", false}, {"err", "posix111"}}}}));

    ZuriruEntryRecord::clearAll();
    ZuriruEntryRecord::writeLastEntry({"192.0.2.1:443", 12});
    EXPECT_EQ(ZuriruEntryRecord::lastEntryFacts(),
              QJsonObject({{"entryAddr", "192.0.2.1:443"}, {"entryAddrBy", "core"}, {"entryPingMs", 12}}));
}

TEST_F(TunnelRecordsTest, RelayPhasesNameWhereThePathBroke)
{
    QTcpServer plain;
    ASSERT_TRUE(plain.listen(QHostAddress::LocalHost));
    QObject::connect(&plain, &QTcpServer::newConnection,
                     [&] { plain.nextPendingConnection()->write("No TLS here\n"); });
    const auto phases = [](const QString &relay, const QString &reason = "timeout") {
        const auto facts = await(PhaseProbe::relayPhases(relay, "node.example", reason));
        return facts["relayPhase"].toString() + " " + facts["relayPhaseErr"].toString().left(4) + " "
            + facts["phaseMs"].toObject().keys().join(',');
    };
    EXPECT_EQ(phases("127.0.0.1:https"), "relay_tcp addr ");
    EXPECT_EQ(phases(closed), "relay_tcp posi ");
    EXPECT_TRUE(phases(at(plain.serverPort())).contains(QRegularExpression("^tls tls. relay_tcp$")));
    EXPECT_EQ(phases(at(server.port())), "tt_handshake  relay_tcp,tls");
    EXPECT_EQ(phases(at(server.port()), "auth_reject"), "auth  relay_tcp,tls");
}

TEST_F(TunnelRecordsTest, AnOldLogNeverReplacesANewOne)
{
    Files::replace(*AppGroup::file("packet_zuriru_log.txt"), "old");
    Files::replace(*AppGroup::file("packet_zuriru_log.old.txt"), "older");
    Files::replace(*ZuriruLogFiles::current(), "new");
    moveZuriruLogsToDocuments();
    EXPECT_EQ(Files::read(*ZuriruLogFiles::current()), "new");
    EXPECT_EQ(Files::read(*ZuriruLogFiles::previous()), "older");
}
