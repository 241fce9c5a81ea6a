// The service channel that is raised for a lost configuration carries nothing but the service's traffic, whichever
// document the extension starts it from.

#include "Platform/json/Json.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/network/NetworkPolicy.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/tests/StoryStage.h"

namespace {

// Takes the configuration away from a launched application while the service is blocked, and
// gathers the routes of the service account documents that the engine is given.
class NarrowChannel : public StoryStage {
protected:
    void loseConfiguration(const QStringList &ranges = {"127.0.0.1/32"})
    {
        haveRunBefore();
        ServiceChannelGate::recordAccountEstablished();
        Defaults::standard().set(
            "networkPolicy", encode(NetworkPolicyResponse{.backendRoutes = {{.host = "localhost", .cidrs = ranges}}}));
        Defaults::standard().set("networkPolicyFetchedAt", Clock::shared().now());
        serviceIs = Service::blocked;
        // The routes are noted at the change itself, since the engine may hold another document by
        // the time a test looks.
        engine.changed = [this] {
            layTroubles();
            if (isServiceAccountConfig(engine.document))
                routes << engine.setting("included_routes");
        };
        layTroubles();
        launch();
        SubscriptionStore::shared().clearAllForCacheReset();
        VPNEntries::shared().clear();
        ConfigCache::erase();
        TunnelConfigFile::remove();
    }
    // A start with wider routes would remain in the list beside the narrow one once duplicates are
    // gone, so the equality covers all starts noted so far.
    void expectNarrow()
    {
        EXPECT_TRUE(passUntil([&] { return !routes.isEmpty(); }));
        EXPECT_TRUE(comesUpForThePerson());
        routes.removeDuplicates();
        EXPECT_EQ(routes, QStringList{R"(["127.0.0.1/32"])"});
    }

    QStringList routes;
};

} // namespace

TEST_F(NarrowChannel, IsSoWhereAnotherStartIsUnderWay)
{
    loseConfiguration();
    // The node hangs, so the press is still under way when the tunnel is raised from outside a
    // second later.
    nodes["nl-ams.localhost"] = Node::hangs;
    press();
    pass(1s);
    TunnelConfigFile::write(service.configLink({}, service.catalogue.entryFor("")));
    world.vpn.raise();
    expectNarrow();
}

TEST_F(NarrowChannel, IsSoWhereItsFileCannotBeWritten)
{
    loseConfiguration();
    // A directory with something in it takes the file's place, so that path can't be opened for
    // writing.
    QDir().mkpath(*TunnelConfigFile::path() + "/in-the-way");
    press();
    expectNarrow();
}

TEST_F(NarrowChannel, IsSoDespiteARangeThatIsNone)
{
    // An IPv4 prefix ends at 32, so /320 is no range. It must neither widen the routes nor spoil
    // the good range beside it.
    loseConfiguration({"127.0.0.1/32", "127.0.0.1/320"});
    press();
    expectNarrow();
}

TEST_F(NarrowChannel, DoesNotRiseWhereNoRangeIsOne)
{
    loseConfiguration({"127.0.0.1/320"});
    press();
    EXPECT_TRUE(passUntil([&] { return vpn().connectGaveUp.get(); }));
    // Looks for the full route by name, so it also holds where no service document was noted at
    // all.
    EXPECT_EQ(routes.filter("0.0.0.0/0"), QStringList());
}
