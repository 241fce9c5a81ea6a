// The connection with the VPN service, the extension and the stand-in engine as real processes.

#include "DevService/testing/LiveWorld.h"
#include "Platform/testing/RecordedLog.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/protection/DNSBlockedSitesStore.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/protection/DNSProtectionUploader.h"
#include "TAVIONE/shell/Interface.h"
#include "TAVIUIKit/testing/Hands.h"

#include <gtest/gtest.h>

#include <iostream>

namespace {

// Signs a device in against the local service, so that each test starts with a token and can
// connect at once. The helpers judge a tunnel from both ends, by what the application displays and
// by what the service holds, because the two change at different moments.
class LiveConnectionTest : public testing::Test {
protected:
    explicit LiveConnectionTest(const LiveWorld::Options &options = {}) : world(options)
    {
        SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
        VPNEntries::shared().enabled = true;
        const auto reply = await(api::authWithDevice(SharedAuthKeychain::getOrCreateDeviceId(), "PC", "macos"));
        APIClient::shared().saveAuthToken(reply.token);
        // The explanation step is replaced by one that finishes immediately, so connecting does
        // not wait for somebody to confirm it.
        vpn().explainer().install({[]() -> Task<> { co_return; }});
    }

    static VPNManager &vpn() { return VPNManager::shared(); }
    bool comesUpOn(const QString &group)
    {
        return waitUntil([&] {
            // Comparing with a list of one also rules out an old tunnel left open beside the new
            // one. During a change of location, "connected" alone could still mean the former
            // place.
            return vpn().displayStatus() == VPNStatus::connected && !LocationSwitchCoordinator::shared().isSwitching()
                && world.service.tunnels() == QStringList{group + ".localhost"};
        });
    }
    // Success needs the service to have lost its tunnels too, so the next connect in a test starts
    // with none left over.
    bool goesDown()
    {
        vpn().disconnect(true);
        return waitUntil(
            [&] { return vpn().displayStatus() == VPNStatus::disconnected && world.service.tunnels().isEmpty(); });
    }

    LiveWorld world;
};

/// The same with the application's clock turned by hand.
class LiveRecoveryTest : public LiveConnectionTest {
protected:
    LiveRecoveryTest() : LiveConnectionTest({.hasTestClock = true})
    {
        // Each entry's name leads to this machine, so the nodes are reached without any outside
        // name lookup.
        for (const auto &entry : world.service.catalogue.entries.entries)
            world.network.names[entry.name] = {QHostAddress(QHostAddress::LocalHost)};
    }

    /// Time stands still while the other processes raise or lower a tunnel, however long they take.
    bool passUntil(const std::function<bool()> &condition, Seconds limit = 40s)
    {
        // The limit counts turned time, not real time: 40 s are at most 160 steps of a quarter
        // second.
        constexpr auto step = 0.25s;
        for (; limit > 0s && !condition(); limit -= step) {
            world.clock->advance(step);
            // The date is set to the real one again after each step, since the other processes
            // live by the real clock.
            world.clock->setNow(QDateTime::currentMSecsSinceEpoch() / 1000.0);
            // What the VPN service and the nodes were asked before is answered before.
            for (int turns = 0; turns < 5; ++turns)
                await(VPNClient::shared().loadAll());
            // Runs until no event is left, so whatever the step has triggered is handled before
            // the condition is looked at again.
            while (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents)) {}
            // Waits in real time while a tunnel is changing. The result is ignored, and the loop
            // simply goes on with its next step.
            waitUntil([] {
                const auto tunnel = vpn().profile().tunnelStatus();
                return tunnel != TunnelStatus::connecting && tunnel != TunnelStatus::disconnecting;
            });
        }
        // Asked once more, so a condition met during the very last step still counts.
        return condition();
    }
    // Takes the full host name, unlike comesUpOn, which adds ".localhost" itself. Both the
    // displayed and the underlying status must say connected.
    bool isUpOn(const QString &node) const
    {
        return vpn().displayStatus() == VPNStatus::connected && vpn().status.get() == VPNStatus::connected
            && world.service.tunnels() == QStringList{node};
    }
    bool connectsTo(const QString &node)
    {
        // Started and not awaited, because only passUntil turns the clock that the attempt may be
        // waiting for.
        start(vpn().connect());
        return passUntil([&] { return isUpOn(node); });
    }

    const RecordedLog log;
    // Declared after the log and therefore destroyed before it, so the lines can still be read
    // when the test ends. They are printed only after a failure.
    const QScopeGuard<std::function<void()>> printing{[this] {
        if (HasFailure())
            std::cout << log.lines().join('\n').toStdString() << '\n';
    }};
};

} // namespace

TEST_F(LiveConnectionTest, ADeviceConnectsChangesItsLocationAndDisconnects)
{
    ASSERT_TRUE(await(vpn().connect()));
    ASSERT_TRUE(comesUpOn("nl-ams"));

    await(VPNLocationService::shared().joinOrLoadLocations());
    // The old tunnel cannot satisfy the next check, because its group differs and the switch must
    // have ended as well.
    LocationSwitchCoordinator::shared().pick("de-fra");
    ASSERT_TRUE(comesUpOn("de-fra"));
    EXPECT_EQ(VPNLocationService::shared().connectedLocationLabel().value().group, "de-fra");
    EXPECT_TRUE(goesDown());
}

TEST_F(LiveConnectionTest, ADeadEntryIsLeftForTheNext)
{
    // The engine fails on the first entry only, so coming up on de-fra shows that the application
    // went on by itself.
    world.service.troubles = {{.host = "nl-ams.localhost", .engine = EngineTrouble::fail}};
    ASSERT_TRUE(await(vpn().connect()));
    EXPECT_TRUE(comesUpOn("de-fra"));
    EXPECT_TRUE(goesDown());
}

TEST_F(LiveConnectionTest, AProcessKilledWhileConnectingCostsNeitherEntryNorLocation)
{
    const RecordedLog log;
    auto &locations = VPNLocationService::shared();
    ASSERT_TRUE(await(vpn().connect()));
    ASSERT_TRUE(comesUpOn("nl-ams"));
    await(locations.joinOrLoadLocations());
    // Chosen while nl-ams is still connected; the reconnects in the loop must then lead to us-nyc.
    await(locations.selectLocation("us-nyc", false));
    for (const auto kill : {&LiveWorld::killExtension, &LiveWorld::killVPNService}) {
        ASSERT_TRUE(goesDown());
        start(vpn().connect());
        // The kill has to hit the middle of an attempt: the tunnel is connecting and the extension
        // already has a process id.
        ASSERT_TRUE(waitUntil(
            [&] { return vpn().profile().tunnelStatus() == TunnelStatus::connecting && world.extensionId() != 0; }));
        (world.*kill)();
        EXPECT_TRUE(comesUpOn("us-nyc")) << log.lines().join('\n').toStdString();
        EXPECT_EQ(locations.explicitSelection(), "us-nyc");
        // A killed process says nothing about the node, so no entry may be marked as failed for
        // it.
        EXPECT_TRUE(VPNEntries::shared().recentlyFailedAt().isEmpty());
    }
    EXPECT_TRUE(goesDown());
}

TEST_F(LiveRecoveryTest, ASilentTunnelIsNoticedAndReplaced)
{
    // The first connect brings the entries.
    ASSERT_TRUE(connectsTo("nl-ams.localhost"));
    ASSERT_TRUE(goesDown());

    world.service.troubles = {{.host = "nl-ams.localhost", .engine = EngineTrouble::silent}};
    start(vpn().connect());
    // The service already counts the tunnel as open although nothing comes through it, so the
    // application must go on showing "connecting".
    ASSERT_TRUE(passUntil([&] { return world.service.tunnels() == QStringList{"nl-ams.localhost"}; }));
    EXPECT_EQ(vpn().displayStatus().state, VPNStatus::connecting);
    // Ten seconds of turned time, or 40 steps, must be enough to give up the silent node and stand
    // on the next.
    EXPECT_TRUE(passUntil([&] { return isUpOn("de-fra.localhost"); }, 10s));
    EXPECT_TRUE(goesDown());
}

/// More kills in a row would be given up; `--gtest_repeat=30` makes them a hundred.
TEST_F(LiveRecoveryTest, AKilledExtensionComesBack)
{
    ASSERT_TRUE(connectsTo("nl-ams.localhost"));
    for (int kills = 1; kills <= 3; ++kills) {
        world.killExtension();
        // The loss must be noticed first; otherwise the following check could be met by the state
        // from before the kill.
        ASSERT_TRUE(waitUntil([] { return vpn().status.get() != VPNStatus::connected; })) << kills;
        ASSERT_TRUE(passUntil([&] { return isUpOn("nl-ams.localhost"); })) << kills;
    }
    EXPECT_TRUE(goesDown());
}

TEST_F(LiveRecoveryTest, WhereTheServiceIsSilentTheChannelFetchesTheConfigurationAndIsLeft)
{
    ServiceChannelGate::recordAccountEstablished();
    world.service.troubles = {{.direct = true, .silent = true}};
    start(vpn().connect());
    // Allows three times the usual limit, 480 steps, for the direct ways to be given up before the
    // channel is taken.
    ASSERT_TRUE(passUntil([] { return vpn().isOnServiceChannel(); }, 120s));
    ASSERT_TRUE(passUntil([&] { return isUpOn("nl-ams.localhost"); }));
    EXPECT_TRUE(storedPersonalConfig());
    // The channel serves only to fetch the configuration; once that is stored and the ordinary
    // tunnel stands, it must be left.
    EXPECT_FALSE(vpn().isOnServiceChannel());
    EXPECT_TRUE(goesDown());
}

// The stand-in engine looks its three sites up once at each start.
TEST_F(LiveConnectionTest, ASiteThatTheTunnelBlocksAppearsOnThePageAndCanBeAllowed)
{
    // A site that was never blocked has no entry and counts as 0, so waiting can begin before the
    // first report.
    const auto timesBlocked = [](const QString &domain) {
        const auto sites = DNSBlockedSitesStore::entries();
        const auto site = std::ranges::find(sites, domain, &DNSBlockedSite::domain);
        return site == sites.end() ? 0 : site->total();
    };
    DNSProtectionUploader::shared().start();
    await(api::fetchVPNConfig());
    ASSERT_TRUE(await(vpn().connect()));
    ASSERT_TRUE(waitUntil([&] { return timesBlocked("ads.example.com") == 1; }));
    ASSERT_TRUE(comesUpOn("nl-ams"));
    EXPECT_TRUE(appGroupZuriruConfig().contains("entry=")) << "such a link names no resolvers itself";

    QQuickView window(&Interface::shared(), nullptr);
    window.resize(640, 600);
    showPage(window, "MacProtectionView", {"feedback"});
    Hands hands(window);
    ASSERT_TRUE(hands.waitFor(localized("protection_on_title")));
    hands.click(localized("protection_settings"));
    hands.click(localized("protection_sites"));
    ASSERT_TRUE(hands.waitFor("ads.example.com"));
    hands.click(localized("protection_allow"));
    ASSERT_TRUE(hands.waitFor(localized("protection_allowed")));
    const auto &protection = DNSProtectionModel::shared();
    // Waiting first for the start and then for the end matters: the end alone would be met before
    // reapplying has begun.
    ASSERT_TRUE(waitUntil([&] { return protection.reapplying(); }));
    ASSERT_TRUE(waitUntil([&] { return !protection.reapplying(); }));

    ASSERT_TRUE(goesDown());
    // A second block of this site proves that the engine has started again and its lookups have
    // been reported. Only then does a count of 1 for the allowed site mean that it was let
    // through.
    ASSERT_TRUE(waitUntil([&] { return timesBlocked("virus.example.org") == 2; }));
    // Stops the test when the list is empty, since first() in the next line needs an element.
    ASSERT_EQ(protection.exceptions().size(), 1);
    EXPECT_EQ(timesBlocked(protection.exceptions().first().domain), 1);
}
