/*
 * Checks how a connect picks its entry, gives up one that fails and judges whether a location or
 * node is dead. The fixture fetches a config and loads the locations first; the tests then make
 * entries fail through `world.vpn` or `service`. The outcome is read from the configurations the
 * tunnel was started with, from the chooser's own fields and from the verdicts of its scout and
 * node. Entry links are also built on their own, without a connection.
 */
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "Platform/texts/Format.h"

#include "Platform/json/Json.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Format.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

class EntryChooserTest : public ConnectionTest {
protected:
    void SetUp() override
    {
        await(vpn().config().fetchVPNConfig("test"));
        await(locations().loadLocations());
    }

    static VPNLocationService &locations() { return VPNLocationService::shared(); }
    EntryChooser &entries() { return vpn().entries(); }
    void choose(const QString &group) { await(locations().selectLocation(group, false)); }
    // Reads the group out of the host name in each recorded start: `de-fra.localhost` gives
    // `de-fra`. A configuration without such a name adds an empty string, so the list stays as
    // long as the starts.
    QStringList startedOn() const
    {
        QStringList groups;
        for (const auto &start : world.vpn.starts)
            groups << QRegularExpression(R"((\w+-\w+)\.localhost)")
                          .match(start.profile.configuration["config"])
                          .captured(1);
        return groups;
    }
};

} // namespace

TEST_F(EntryChooserTest, AnEntryThatFailsIsLeftForTheNextAndComesLastAfterwards)
{
    world.vpn.failingStarts = {{VPNError::connectionFailed, "Refused"}};
    ASSERT_TRUE(connect());
    EXPECT_EQ(startedOn(), (QStringList{"nl-ams", "de-fra"}));
    EXPECT_FALSE(entries().entryWalk());
    EXPECT_EQ(entries().lastConnectEntryFields()["attempt"], 2);
    EXPECT_EQ(entries().currentGroup(), "de-fra");

    vpn().disconnect(true);
    ASSERT_TRUE(connect());
    EXPECT_EQ(startedOn().last(), "de-fra");
}

TEST_F(EntryChooserTest, AChosenLocationThatIsDeadIsLeftAndForgotten)
{
    choose(Catalogue::dead);
    // Refuses by group and not by count, so the dead location fails however often it is tried.
    world.vpn.onStart = [](TestVPN::Start start) -> Task<> {
        if (start.profile.configuration["config"].contains(Catalogue::dead))
            throw VPNError(VPNError::connectionFailed, "Refused");
        co_return;
    };
    ASSERT_TRUE(connect());
    EXPECT_NE(entries().currentGroup(), Catalogue::dead);
    pass(30s);
    EXPECT_FALSE(locations().explicitSelection());
    ASSERT_EQ(events("location_switch").size(), 1);
    EXPECT_EQ(events("location_switch").first().state, "entries_failed");
}

TEST_F(EntryChooserTest, WhatWasProbedWhileIdleServesTheConnectOnTheSameNetwork)
{
    choose("de-fra");
    pass(30s);
    ASSERT_TRUE(connect());
    EXPECT_EQ(startedOn(), QStringList{"de-fra"});
    // After 30 s of idling, 28 to 30 pass. The connect that follows ten more idle minutes no
    // longer carries the field.
    EXPECT_NEAR(entries().lastConnectEntryFields()["preProbe"].toInt(), 29, 1);
    EXPECT_EQ(locations().explicitSelection(), "de-fra");

    vpn().disconnect(true);
    pass(600s, 60s);
    ASSERT_TRUE(connect());
    EXPECT_FALSE(entries().lastConnectEntryFields().contains("preProbe"));
}

TEST_F(EntryChooserTest, OnlyAnswersInTimeLetTheTunnelCallALocationDead)
{
    using enum EntryScout::Verdict;
    EXPECT_EQ(outcome(entries().scout.probeLocationFromZuriru("DE-FRA")), Unknown);
    ASSERT_TRUE(connect());
    // One good answer outweighs a failure. Dead takes a failure that came in time; late answers
    // alone, an empty list or an unreadable reply prove nothing.
    const std::pair<QByteArray, EntryScout::Verdict> cases[] = {
        {encode(QList<EntryProbe::Answer>{{.ok = false}, {.ok = true}}), Answers},
        {encode(QList<EntryProbe::Answer>{{.ok = false}, {.late = true}}), Dead},
        {encode(QList<EntryProbe::Answer>{{.late = true}}), Unknown},
        {"[]", Unknown},
        {"no answer", Unknown},
    };
    for (const auto &[reply, verdict] : cases) {
        world.vpn.onMessage = [&](QByteArray) -> Task<std::optional<QByteArray>> { co_return reply; };
        EXPECT_EQ(outcome(entries().scout.probeLocationFromZuriru("DE-FRA")), verdict) << reply.toStdString();
    }
    // Asked for in capitals, the location is still probed under its lower-case host name.
    EXPECT_EQ(EntryProbe::targets(world.vpn.messages.last())->first().name, "de-fra.localhost");
}

TEST_F(EntryChooserTest, ADownNodeIsJudgedByItsAnswerAndThenByTheOthers)
{
    auto &node = entries().node;
    const auto verdictOn = [&](const QString &group) {
        // The verdict is about the node last noted as applied, so each call names its group first.
        node.noteApplied(formatted(u"tt://a:b@%s.localhost:%d", group, service.catalogue.entryFor(group).port));
        return outcome(node.downNodeVerdict());
    };
    EXPECT_EQ(verdictOn("de-fra").kind, RecoveryVerdict::sameNodeAlive);
    // With the endpoint list silent no other node can be offered, and the dead one counts as
    // blocked. Once the list answers, the verdict names nl-ams in its place.
    service.troubles = {{.path = "/api/vpn/endpoints", .silent = true}};
    EXPECT_EQ(verdictOn(Catalogue::dead).kind, RecoveryVerdict::blocked);
    service.troubles = {};
    EXPECT_EQ(verdictOn(Catalogue::dead).endpoint.domain, "nl-ams.localhost");
    setNetwork(false);
    settle();
    EXPECT_EQ(verdictOn("de-fra").kind, RecoveryVerdict::noNetwork);
}

TEST_F(EntryChooserTest, AnOverrideLeavesNothingThatLeadsToTheOldNode)
{
    const QString link = "trusttunnel://a:b@old.example:443?addrs=192.0.2.1:443&sni=old.example&protocol=http3";
    EXPECT_EQ(entries().node.applyEndpointOverride(link), link);
    entries().node.replaceBy({"new.example", 8444});
    EXPECT_EQ(entries().node.applyEndpointOverride(link), link) << "no start on that node has failed";
    // A replacement takes hold only for a node already noted as applied, hence the same
    // `replaceBy()` call again. The result keeps credentials and protocol but drops `addrs` and
    // `sni`, which would still point to the old node.
    entries().node.noteApplied(link);
    entries().node.replaceBy({"new.example", 8444});
    EXPECT_EQ(entries().node.applyEndpointOverride(link), "trusttunnel://a:b@new.example:8444?protocol=http3");
}

TEST(EntryPick, IsALinkThatTheEngineReadsOrNothing)
{
    const TestWorld world;
    const auto pick = [](const QString &name, const QString &address, const QString &user) {
        return EntryPick::of({.entry = {.id = 7, .name = name}, .address = address, .h3 = true}, 3, {user, "word"});
    };
    const auto config = TrustZuriruConfig::parse(pick("node.example", "[2001:db8::1]:443", "ann")->uri);
    EXPECT_EQ(config->endpoint.addresses, QStringList{"[2001:db8::1]:443"});
    EXPECT_EQ(config->endpoint.hostname, "node.example");
    EXPECT_EQ(config->endpoint.upstreamProtocol, TrustZuriruConfig::UpstreamProtocol::http3);

    // Each case spoils one part: a name where a numeric address belongs, port 0, then characters
    // that would shift the link's borders, `@` ending the user part and `?` opening a query.
    EXPECT_FALSE(pick("node.example", "node.example:443", "ann"));
    EXPECT_FALSE(pick("node.example", "192.0.2.1:0", "ann"));
    EXPECT_FALSE(pick("node.example", "192.0.2.1:443", "ann@example"));
    EXPECT_FALSE(pick("node.example?skip_verify=true#", "192.0.2.1:443", "ann"));
}
