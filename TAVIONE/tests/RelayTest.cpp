// Networks on which a location is reached only over a relay.

#include "Platform/testing/TestNotifications.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/locations/VPNLocationModel.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

class Relays : public StoryStage {
protected:
    Relays()
    {
        haveRunBefore();
        launch();
        VPNEntries::shared().enabled = true;
        // Tests that need a single relay call removeFirst() and keep the second. Both names
        // resolve alike in setOnline(), so what hangs is decided by the predicate that a test puts
        // into engine.hangs.
        entries.relays = {{1, hanging}, {2, good}};
        setOnline(true);
    }
    void addSecondEntry(const QString &group)
    {
        // A copy that differs from the catalogue's entry in its id alone: 3 would become 23. It
        // goes into the order as well as into the list.
        auto second = service.catalogue.entryFor(group);
        second.id += 20;
        entries.entries << second;
        entries.order << second.id;
    }
    /// Brings the entries, and picks the location while off.
    void choose(const QString &group)
    {
        ASSERT_TRUE(connect());
        pass(2s);
        vpn().disconnect(true);
        pass(5s);
        VPNLocationModel().choose(group);
        pass(5s);
    }
    /// Picks the location whose own address is dead, and connects while the uplink is missing until the second start.
    void connectThroughAnOutage()
    {
        choose(Catalogue::dead);
        // Set after choose(), whose own connect is therefore not counted. The first document that
        // is not empty makes starts 1 and takes the uplink away, the second makes it 2 and brings
        // it back. Empty documents change nothing.
        engine.changed = [this] {
            if (!engine.document.isEmpty())
                setOnline(++starts > 1);
        };
        ASSERT_TRUE(connect());
    }
    /// The relays lead to the server of all nodes.
    void setOnline(bool isOnline)
    {
        setUplink(isOnline);
        for (const auto *relay : {"198.51.100.1", "198.51.100.2"})
            world.network.names[relay] = {QHostAddress(isOnline ? "127.0.0.1" : "127.0.0.9")};
    }

    VPNEntriesBlock &entries = service.catalogue.entries;
    int starts = 0;
    const QString dead = QString(Catalogue::dead) + ".localhost";
    // Stands before the two relays, which are built from it, because members are initialised in
    // the order of their declaration.
    const QString port = ":" + QString::number(service.catalogue.server.port());
    const QString hanging = "198.51.100.1" + port, good = "198.51.100.2" + port;
};

TEST_F(Relays, TheExtensionKeepsToTheRelayThatTheApplicationTries)
{
    addSecondEntry("us-nyc");
    // Comes after addSecondEntry(), so that the added entry is blocked as well.
    for (const auto &entry : std::as_const(entries.entries))
        entries.directBlocked << entry.id;
    choose("us-nyc");
    engine.hangs = [this] { return !engine.setting("addresses").contains(good); };
    const auto begun = world.clock.uptime();
    ASSERT_TRUE(connect());
    EXPECT_LT((world.clock.uptime() - begun).count(), 15);
    EXPECT_EQ(engine.node(), "us-nyc.localhost");
}

TEST_F(Relays, ANodeThatSoonDropsItsTunnelsIsLeftAlsoWhereARelayLeadsToIt)
{
    entries.relays.removeFirst();
    choose("de-fra");
    nodes["de-fra.localhost"] = {Node::drops, 2s};
    engine.changed = [this] { layTroubles(); };
    ASSERT_TRUE(connect());
    // Troubles are laid before each of the 400 steps of 0.25 s, and not just when the engine
    // changes.
    for (Seconds time = 0s; time < 100s; time += 0.25s) {
        layTroubles();
        pass(0.25s);
    }
    EXPECT_EQ(shown(), VPNStatus::connected);
    EXPECT_NE(engine.node(), "de-fra.localhost");
}

TEST_F(Relays, BringATunnelBackWhereNoDirectOneRisesAnyMore)
{
    entries.relays.removeFirst();
    for (const auto *group : {"nl-ams", "de-fra", "us-nyc"})
        addSecondEntry(group);
    ASSERT_TRUE(connect());
    pass(40s, 1s);
    // Set once the first tunnel has stood for 40 s, so that one may rise directly. After the drop,
    // a start hangs unless its addresses hold the remaining relay.
    engine.hangs = [this] { return !engine.setting("addresses").contains(good); };
    world.vpn.drop(VPNError("ZuriruExt", -1, "Fell"));
    pass(150s);
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(Relays, LeadAwayFromAFailingNodeWhereNothingAnswersDirectly)
{
    lendRelay();
    ASSERT_TRUE(connect());
    pass(40s, 1s);
    reachesEntries = false;
    setUplink(false);
    kill(&TestVPN::killExtension);
    pass(0.5s);
    VPNLocationModel().choose("de-fra");
    nodes["de-fra.localhost"] = {Node::fails, 15s};
    pass(1s);
    setUplink(true);
    for (int seconds = 0; seconds < 150; ++seconds) {
        pass(1s);
        layTroubles();
    }
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(Relays, ThatAnswerButCarryNothingLeaveASlowDirectWayItsTurn)
{
    swallowWithoutUplink();
    lendRelay();
    engine.hangs = [this] { return isOverRelay(); };
    // A tunnel waits for the direct way for longer than a probe.
    engine.changed = [this] {
        // Entries answer only while the engine runs a document that avoids the relay, so a probe
        // made before such a start finds nothing.
        reachesEntries = !engine.document.isEmpty() && !isOverRelay();
        setUplink(true);
    };
    // Called by hand for the time before the first start, which no change of the engine has
    // announced yet.
    engine.changed();
    EXPECT_TRUE(connect());
}

TEST_F(Relays, LeadBackToALocationThatAnOutageHasLeftUntried)
{
    entries.relays.removeFirst();
    connectThroughAnOutage();
    pass(20s);
    EXPECT_EQ(engine.node(), dead);
    EXPECT_EQ(VPNLocationService::shared().explicitSelection(), Catalogue::dead);
}

TEST_F(Relays, WithoutThemSuchALocationIsGivenUpWhenItAnswersNoProbe)
{
    // The counterpart of the test above, with the same outage but no relay: the node is left, the
    // explicit selection is cleared and one notification tells of it.
    entries.relays.clear();
    connectThroughAnOutage();
    pass(40s);
    EXPECT_NE(engine.node(), dead);
    EXPECT_EQ(VPNLocationService::shared().explicitSelection(), std::nullopt);
    EXPECT_EQ(TestNotifications::shared().shown.size(), 1);
}

} // namespace
