#include "ZuriruExt/start/SystemStartRoute.h"

#include "Platform/testing/TestWorld.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/ConfigLink.h"

namespace {

const QString a = "192.0.2.1:443", b = "192.0.2.2:443", c = "192.0.2.3:443";
const QString relay = "198.51.100.1:443", secondRelay = "198.51.100.2:443";

class SystemStartRouteTest : public testing::Test {
protected:
    SystemStartRouteTest() { VPNEntries::shared().enabled = true; }

    /// The address of a start on demand, with the reason of a move.
    QString startOn(const QString &address, const QString &network = "wifi")
    {
        VPNEntries::shared().save(block);
        world.advance(1s);
        const auto decision =
            SystemStartRoute::choose("tt://u:p@n.example?protocol=http3&entry=1&addrs=" + address, false, network);
        link = ConfigLink::parse(decision.config).value();
        EXPECT_EQ(link.value("addrs"), decision.address);
        return decision.address.value() + (decision.routeReason ? " " + *decision.routeReason : "");
    }
    void staysUp()
    {
        const double startedAt = world.clock.now();
        world.advance(30s);
        SystemStartRoute::confirm(link.value("addrs").value(), startedAt);
        world.advance(90s);
    }

    TestWorld world;
    VPNEntriesBlock block{.credentials = VPNEntriesCredentials{"u", "p"},
                          .entries = {{.id = 1, .name = "n.example", .addresses = {a, b, c}}},
                          .relays = {{7, relay}, {8, secondRelay}}};
    ConfigLink link;
};

} // namespace

TEST_F(SystemStartRouteTest, WalksThroughTheAddressesAndThenTheLiveRelays)
{
    block.relayDead = {{"7", {1}}};
    for (const QString &expected : {b, c + " addr_drops", a + " addr_drops", secondRelay + " addr_drops"}) {
        EXPECT_EQ(startOn(b), expected);
        EXPECT_EQ(startOn(b), expected);
        EXPECT_EQ(link.value("protocol"), expected.startsWith(secondRelay) ? "http2" : "http3");
    }
    EXPECT_EQ(startOn(b), c + " addr_drops") << "all of them drop";
    world.advance(90s);
    EXPECT_EQ(startOn(b), b);
}

TEST_F(SystemStartRouteTest, NeverMovesToAnAddressThatIsBlocked)
{
    block.directBlocked = {1};
    EXPECT_EQ(startOn(a, "cellular"), relay + " cellular_blocked");
    EXPECT_EQ(startOn(a, "cellular"), relay + " cellular_blocked");
    EXPECT_EQ(startOn(a, "cellular"), secondRelay + " cellular_blocked");
    EXPECT_EQ(startOn(relay), secondRelay + " relay_drops");
    EXPECT_EQ(startOn(a), a);

    world.advance(90s);
    block.directBlocked = {};
    block.relayForced = true;
    for (const QString &expected :
         {relay, relay, secondRelay + " relay_drops", secondRelay + " relay_drops", secondRelay + " relay_drops"})
        EXPECT_EQ(startOn(relay), expected);
}

TEST_F(SystemStartRouteTest, RemembersWhatHeldForItsNetworkUntilItIsOldOrDraining)
{
    block.entries[0].addresses = {a};
    const auto learnTheRelay = [this] {
        startOn(a);
        startOn(a);
        ASSERT_EQ(startOn(a), relay + " addr_drops");
        staysUp();
        ASSERT_EQ(startOn(a), relay + " remembered");
        world.advance(90s);
    };
    learnTheRelay();
    EXPECT_EQ(startOn(a, "cellular"), a);
    staysUp();
    EXPECT_EQ(startOn(a), relay + " remembered");
    world.advance(6h);
    EXPECT_EQ(startOn(a), a);
    staysUp();

    learnTheRelay();
    block.relayDrain = {7};
    EXPECT_EQ(startOn(a), a);
    staysUp();
    block.relayDrain = {};
    EXPECT_EQ(startOn(a), a) << "the configured address has held since";
}
