/*
 * Decodes configuration, location and endpoint replies, and checks which faults reject a whole
 * reply and which cost only a part of it. Two tests share one sample configuration; the second of
 * them changes its copy of the entries block step by step, so the order of its statements matters.
 * Some lists are also encoded and decoded again to show that nothing is lost.
 */
#include "Platform/json/Json.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/catalogue/VPNLocation.h"
#include "TAVICore/connection/VPNConfigResponse.h"

#include <gtest/gtest.h>

namespace {

// Mixes sound and faulty values on purpose: policy numbers of the wrong type, an order that
// repeats 3 and omits 2, relay 10 draining, and relay 11 dead for entry 2.
constexpr auto configuration = R"({
    "success": true,
    "policy": {"assignmentPollSec": 600, "configRefetchSec": "900", "reconnectsPerHourMax": 2.5, "tunnelOnly": 1},
    "assignment": {},
    "peer": {"id": 7, "isActive": true},
    "entries": {
        "v": 12,
        "credentials": {"username": "u", "password": "p"},
        "entries": [
            {"id": 1, "group": "de", "name": "a.example", "port": 443, "hasIpv6": true,
             "addresses": ["192.0.2.1:443", "[2001:db8::1]:443", "a.example:443", "2001:db8::1", "127.1:443", ":443"]},
            {"id": 2, "name": "b.example", "addresses": []},
            {"id": 3, "name": "c.example", "addresses": []}],
        "order": [3, 1, 3],
        "relays": [{"id": 10, "addr": "198.51.100.1:443"}, {"id": 11, "addr": "198.51.100.2:443"}],
        "relayDrain": [10],
        "relayDead": {"11": [2]},
        "directBlocked": [1],
        "directBlockedByNet": {"wifi": [2, 3], "wired": []}
    }
})";

} // namespace

TEST(CatalogueRecords, ReadAConfigurationWithItsEntries)
{
    const auto config = decode<VPNConfigResponse>(configuration);
    // The policy is read field by field: the text "900" and the 1 given for a switch are dropped,
    // while 600 and 2.5 stay.
    EXPECT_EQ(*config.policy, (VPNClientPolicy{.assignmentPollSec = 600, .reconnectsPerHourMax = 2.5}));
    EXPECT_EQ(*config.assignment, VPNAssignment());

    const auto &block = *config.entries;
    // Two of the six addresses pass. A host name, an IPv6 address without brackets, the shortened
    // 127.1 and a bare port are left out.
    EXPECT_EQ(block.entry(1)->literalAddresses(), QStringList({"192.0.2.1:443", "[2001:db8::1]:443"}));
    EXPECT_FALSE(block.entry(4));
    QList<qint64> order;
    // From the order [3, 1, 3] the second 3 is ignored, and entry 2, which the order doesn't name,
    // comes last.
    for (const auto &entry : block.inOrder())
        order << entry.id;
    EXPECT_EQ(order, QList<qint64>({3, 1, 2}));

    // The policy forgives faults inside it, but it must be an object. A peer or an entries block
    // lacking required fields also fails the reply.
    for (const auto *faulty : {R"({})", R"({"success": "true"})", R"({"success": true, "peer": {"id": 1}})",
                               R"({"success": true, "policy": "x"})", R"({"success": true, "entries": {"v": 1}})"})
        EXPECT_FALSE(tryDecode<VPNConfigResponse>(faulty)) << faulty;
}

TEST(CatalogueRecords, AnEntriesBlockKnowsWhatIsBlockedAndDrained)
{
    // Has to be a copy, because the decoded reply is a temporary that ends with this statement.
    auto block = *decode<VPNConfigResponse>(configuration).entries;
    EXPECT_EQ(block.relaysForNewConnect().first().id, 11);
    EXPECT_TRUE(block.hasUndrainedRelay(1));
    // Relay 10 is draining and relay 11 is dead for entry 2, so nothing is left; entry 1 still has
    // 11.
    EXPECT_FALSE(block.hasUndrainedRelay(2));

    // A network's own list replaces the general [1]. Cellular has none and uses the general one,
    // wifi has [2, 3], and the empty list for wired still counts, which frees entry 1 there.
    EXPECT_TRUE(block.isDirectBlocked(1, "cellular"));
    EXPECT_FALSE(block.isDirectBlocked(1, "wifi"));
    EXPECT_FALSE(block.isDirectBlocked(1, "wired"));
    EXPECT_EQ(block.directBlockedList("wifi").ids, QSet<qint64>({2, 3}));
    EXPECT_EQ(block.directBlockedList("wifi").source, "wifi");
    EXPECT_FALSE(block.directBlockedList("wired").source);
    // With relays forced, the direct way is no longer reported as blocked, even for a listed
    // entry.
    block.relayForced = true;
    EXPECT_FALSE(block.isDirectBlocked(1, "cellular"));

    const auto lists = decode<VPNNetListsResponse>(R"({"country": "DE", "relayDrain": [11], "directBlocked": null})");
    // merge() takes over only lists that were sent: the drain list becomes [11], so relay 10 comes
    // first again, and the null directBlocked leaves [1] alone.
    block.merge(lists);
    EXPECT_EQ(block.relaysForNewConnect().first().id, 10);
    EXPECT_EQ(block.directBlocked, QList<qint64>({1}));
    // replace() empties what the reply doesn't carry, so the relays and blocked lists go and just
    // the drain list remains.
    block.replace(lists);
    EXPECT_TRUE(block.relays.isEmpty() && block.directBlocked.isEmpty() && block.directBlockedByNet.isEmpty());
    EXPECT_EQ(block.relayDrain, QList<qint64>({11}));
}

TEST(CatalogueRecords, AMalformedLocationCostsOnlyItself)
{
    const auto reply = decode<VPNLocationsResponse>(R"({"success": true, "defaultGroup": "de", "locations": [
        {"group": "de", "city": "Berlin", "country": "Germany", "countryCode": "DE", "isHealthy": false,
         "servers": [{"id": 1, "hostname": "a", "protocol": "trusttunnel", "port": 443}], "minVersion": {"ios": "3.2"}},
        {"group": "fr", "city": 5},
        {"group": "sg", "city": "", "country": "Singapore", "countryCode": "SG", "badges": "new"}]})");
    ASSERT_EQ(reply.locations.size(), 2);
    // The second location has a number for its city and is dropped and counted. The third stays,
    // although its badges are text instead of a list.
    EXPECT_EQ(reply.droppedLocationCount, 1);
    EXPECT_EQ(reply.locations[0].displayName(), "Berlin, Germany");
    // An empty city leaves the country alone, without a comma.
    EXPECT_EQ(reply.locations[1].displayName(), "Singapore");
    EXPECT_EQ(decode<QList<VPNLocation>>(encode(reply.locations)), reply.locations);
}

TEST(CatalogueRecords, EndpointsHaveKeysOfTheirOwn)
{
    const auto reply = decode<VPNEndpointsResponse>(
        R"({"endpoints": [{"domain": "a", "port": 443, "protocol": null}], "parallel_probe_count": 3, "updatedAt": "x"})");
    // A null protocol becomes "http2". The unreadable date below is given up without failing the
    // reply, but an endpoint without a port fails it, unlike a malformed location.
    EXPECT_EQ(reply.endpoints, QList<VPNEndpoint>({{"a", 443, "http2"}}));
    EXPECT_EQ(reply.parallelProbeCount, 3);
    EXPECT_FALSE(reply.updatedAt);
    EXPECT_FALSE(tryDecode<VPNEndpointsResponse>(R"({"endpoints": [{"domain": "a"}]})"));
}
