/*
 * Checks what the application learns about the network and how long it relies on it: which
 * endpoint answers, what the fetched policy says, and which kind of network and other tunnels
 * there are. The tests set up the service's answers, the interfaces and the clock, ask the shared
 * objects, and then count the requests that reached the service. Those objects keep what they
 * learned within a test, so the order of the calls matters: later expectations rest on earlier
 * answers.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVIONE/network/EndpointResolver.h"
#include "TAVIONE/network/NetworkInfo.h"
#include "TAVIONE/network/NetworkPolicyStore.h"
#include "TAVIONE/tests/ConnectionTest.h"

using NetworkKnowledgeTest = ConnectionTest;

TEST_F(NetworkKnowledgeTest, AnEndpointThatShakesHandsGoesBeforeOneThatOnlyListensAndIsRemembered)
{
    const auto endpoint = [this](const QString &domain, const QString &group) {
        return QJsonObject{{"domain", domain}, {"port", service.catalogue.entryFor(group).port}};
    };
    // The endpoints in the settings are replaced before each call, while the resolver stays the
    // same and may remember. A failure gives an empty domain.
    const auto resolvedAmong = [this](const QJsonArray &endpoints) {
        Program::shared().settings["ServiceEndpoints"] = endpoints;
        return outcome(EndpointResolver::shared().resolve()).value_or(VPNEndpoint()).domain;
    };
    // The certificate there doesn't name it.
    const auto listens = endpoint("localhost", "de-fra");
    const auto dead = endpoint("pl-waw.localhost", Catalogue::dead);
    EXPECT_EQ(resolvedAmong({dead, listens}), "localhost");
    EXPECT_EQ(resolvedAmong({dead, listens, endpoint("de-fra.localhost", "de-fra")}), "de-fra.localhost");
    // No endpoint on this list answers, so the name can come only from what the call before it
    // found.
    EXPECT_EQ(resolvedAmong({dead}), "de-fra.localhost");
    EXPECT_EQ(service.asked("/api/vpn/endpoints"), 0);
    drain();
    EXPECT_EQ(service.asked("/api-hosts.json"), 0);
}

TEST_F(NetworkKnowledgeTest, WhenNoEndpointAnswersTheMirrorIsAskedOnceAnHourAndNotWaitedFor)
{
    // The mirror takes the request and stays silent, so a resolve that waited for its answer would
    // not come back with a failure.
    service.troubles = {{.path = "/api/vpn/endpoints", .status = 503}, {.path = "/api-hosts.json", .silent = true}};
    const auto askedAfter = [this](Seconds span) {
        world.advance(span);
        EXPECT_FALSE(await(EndpointResolver::shared().resolve()));
        drain();
        return service.asked("/api-hosts.json");
    };
    // The spans add up: the second call comes 59 minutes after the first request and asks nothing,
    // the third comes at 60 minutes and asks again.
    EXPECT_EQ(askedAfter(0s), 1);
    EXPECT_EQ(askedAfter(59min), 1);
    EXPECT_EQ(askedAfter(1min), 2);
}

TEST_F(NetworkKnowledgeTest, AnotherVPNIsUnknownWhileTheInterfacesCannotBeRead)
{
    // An empty list means that nothing could be read, since a readable one has at least the
    // loopback interface. Hence "unknown" and not "false".
    world.network.all.clear();
    EXPECT_EQ(NetworkInfo::connectFacts()["other_vpn"], "unknown");
    world.network.all << NetworkInterface{.name = "lo", .isActive = true};
    EXPECT_EQ(NetworkInfo::connectFacts()["other_vpn"], "false");
    world.network.all << NetworkInterface{
        .name = "tun7", .isTunnel = true, .isActive = true, .addresses = {QHostAddress("10.8.0.5")}};
    EXPECT_EQ(NetworkInfo::connectFacts()["other_vpn"], "true");
}

TEST_F(NetworkKnowledgeTest, ThePolicyOutlivesTheProgramAndIsFetchedOnceADay)
{
    auto &store = NetworkPolicyStore::shared();
    EXPECT_FALSE(store.directIP("localhost"));
    outcome(store.refresh());
    outcome(store.refresh());
    EXPECT_EQ(service.asked("/network-policy"), 1);
    EXPECT_EQ(AppGroup::defaults().get<QString>("vpnBackendDirectIP"), "127.0.0.1");
    EXPECT_EQ(RoutingLists::limitedDns(), QStringList{"tcp://127.0.0.1:53"});

    // A clock that was set back must not keep it young for ever.
    world.clock.jump(-48h);
    service.troubles = {{.path = "/network-policy", .status = 500}};
    // Asked for more than one request in all, because a failing one may be repeated. The failure
    // must also leave the stored policy as it was.
    outcome(store.refresh());
    EXPECT_GT(service.asked("/network-policy"), 1);

    // A second store stands for the next run of the program: it has fetched nothing itself and
    // must answer from what was saved.
    const NetworkPolicyStore afterRestart;
    EXPECT_EQ(afterRestart.directIP("localhost"), "127.0.0.1");
    EXPECT_FALSE(afterRestart.directIP("other.example"));
    EXPECT_EQ(afterRestart.backendCIDRs(), QStringList{"127.0.0.1/32"});
}

TEST_F(NetworkKnowledgeTest, TheKindOfNetworkOutlastsAGap)
{
    const auto &info = NetworkInfo::shared();
    world.network.path = {NetworkPath::Status::Satisfied, {{"wwan0", NetworkInterface::Type::Cellular}}};
    // The path is lost without a new one in its place. The current facts follow at once, while the
    // lasting kind keeps the last network that was there.
    world.network.path = {};
    settle();
    EXPECT_EQ(NetworkInfo::facts()["net"], "none");
    EXPECT_EQ(info.lastingKind(), "cellular");
}
