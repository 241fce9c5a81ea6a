#include "TAVIONE/connection/config/PersonalConfig.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "Platform/testing/TestVPN.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/events/PendingEvents.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/config/BackgroundRefresh.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/tests/ConnectionTest.h"

namespace {

const QString own = "trusttunnel://ann:secret@192.0.2.1:443";
const QString other = "trusttunnel://ann:secret@192.0.2.2:443";

class PersonalConfigTest : public ConnectionTest {
protected:
    PersonalConfig &config() { return vpn().config(); }
    /// Connects on the stored configuration, and not on an entry.
    void connectWithoutEntries()
    {
        VPNEntries::shared().enabled = false;
        storePersonalConfig(outcome(config().fetchVPNConfig("test")).config);
        ASSERT_TRUE(connect());
        pass(1s);
    }
};

} // namespace

TEST_F(PersonalConfigTest, OnlyAFailureThatMayPassIsTriedAgain)
{
    const auto begun = world.clock.uptime();
    service.troubles = {{.path = "/vpn/config", .status = 503}};
    EXPECT_THROW(outcome(config().fetchConfigWithRetries(3, "test")), APIError);
    EXPECT_EQ(events("config_requested").size(), 3);
    EXPECT_NEAR((world.clock.uptime() - begun).count(), 6, 0.5);

    service.troubles = {{.path = "/vpn/config", .status = 404}};
    EXPECT_THROW(outcome(config().fetchConfigWithRetries(3, "test")), APIError);
    EXPECT_EQ(events("config_requested").size(), 4);
}

TEST_F(PersonalConfigTest, AFetchTakesAnUntoldPickAlongOnceAndAPrefetchedOneKeepsTwoMinutes)
{
    VPNLocationService::shared().pendingExplicitAssert = "de-fra";
    outcome(config().prefetchLocationConfig());
    pass(119s, 60s);
    EXPECT_EQ(config().takePrefetchedSwitchConfig()->servedGroup, "de-fra");
    EXPECT_FALSE(config().takePrefetchedSwitchConfig());

    outcome(config().prefetchLocationConfig());
    EXPECT_EQ(config().lastAssignedGroup(), "nl-ams");
    pass(120s, 60s);
    EXPECT_FALSE(config().takePrefetchedSwitchConfig());
}

TEST_F(PersonalConfigTest, TheFirstOneBringsTheResolversForTheEntriesThatComeAlong)
{
    // From then on the service is out of reach.
    world.vpn.onStart = [this, rise = world.vpn.onStart](TestVPN::Start start) -> Task<> {
        service.troubles = {{.silent = true}};
        co_await rise(start);
    };
    ASSERT_TRUE(connect());
    EXPECT_FALSE(storedPersonalConfig());
    EXPECT_TRUE(TrustZuriruConfig::storedEntryDNS());
}

TEST_F(PersonalConfigTest, AWaitingAssignmentIsAdoptedOnlyWhileItHolds)
{
    const std::pair<std::function<void()>, bool> cases[] = {
        {[] {}, true},
        {[&] { world.clock.jump(6h + 1s); }, false},
        {[&] { world.clock.jump(1s), TunnelConfigFile::noteWrittenByApp(); }, false},
        {[] { PendingAssignment::countAttempt(), PendingAssignment::countAttempt(); }, false},
    };
    for (const auto &[meanwhile, isAdopted] : cases) {
        storePersonalConfig(own);
        PendingAssignment::store(other, "poll");
        meanwhile();
        outcome(config().pendingAssignedConfigForConnect());
        EXPECT_EQ(storedPersonalConfig(), isAdopted ? other : own);
        EXPECT_EQ(cachedPersonalConfig(), storedPersonalConfig());
        EXPECT_EQ(PendingAssignment::stored().has_value(), !isAdopted);
    }
}

TEST_F(PersonalConfigTest, AWaitingAssignmentToADeadNodeDoesntReplaceALivingOne)
{
    const auto living = outcome(config().fetchVPNConfig("test")).config;
    storePersonalConfig(living);
    PendingAssignment::store(other, "poll");
    outcome(config().pendingAssignedConfigForConnect());
    EXPECT_EQ(storedPersonalConfig(), living);
    EXPECT_FALSE(PendingAssignment::stored());

    PendingAssignment::store(other + "?protocol=http3", "poll");
    outcome(config().pendingAssignedConfigForConnect());
    EXPECT_EQ(storedPersonalConfig(), other + "?protocol=http3") << "no probe tells whether it is dead";
}

TEST_F(PersonalConfigTest, ProtectionReconnectsOnlyForAChange)
{
    connectWithoutEntries();
    EXPECT_TRUE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_EQ(world.vpn.starts.size(), 1);

    storePersonalConfig(own);
    EXPECT_TRUE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_NE(storedPersonalConfig(), own);
    EXPECT_EQ(world.vpn.starts.size(), 2);

    DNSProtectionZuriruRules::save(await(api::addDNSProtectionException({"example.com", true, true}, "en")));
    EXPECT_TRUE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_EQ(world.vpn.starts.size(), 3);

    const auto stored = *storedPersonalConfig();
    service.accounts.ofDevice("0B7F3E52-51C6-4E0D").group = Catalogue::dead;
    EXPECT_TRUE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_EQ(storedPersonalConfig(), stored) << "it leads to a node that is down";
    EXPECT_EQ(world.vpn.starts.size(), 3);

    storePersonalConfig(QString(stored).replace("192.0.2.53", "192.0.2.99"));
    EXPECT_TRUE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_EQ(TrustZuriruConfig::parse(*storedPersonalConfig()), TrustZuriruConfig::parse(stored));
    EXPECT_EQ(world.vpn.starts.size(), 4) << "it brings other resolvers all the same";

    service.troubles = {{.path = "/vpn/config", .status = 503}};
    EXPECT_FALSE(outcome(vpn().reconnectForProtectionChange()));
    EXPECT_EQ(shown(), VPNStatus::connected);
}

TEST_F(PersonalConfigTest, ASignOutLeavesNothingToConnectWithAlsoOfAnswersOnTheirWay)
{
    ASSERT_TRUE(connect());
    pass(1s);
    ASSERT_TRUE(ConfigCache::read() && cachedPersonalConfig());
    const auto logFile = *AppGroup::file("Documents/packet_zuriru_log.txt");
    Files::replace(logFile, "a day's connections");
    PendingAssignment::store(other, "poll");
    service.troubles = {{.path = "/vpn/config", .delay = 2}};
    const auto prefetch = start(config().prefetchLocationConfig());
    config().cache.refreshConfigCacheInBackground({});
    pass(1s);

    vpn().erasePersonalState();
    pass(10s);
    EXPECT_THROW(prefetch.result(), TaskCancelled);
    EXPECT_FALSE(config().takePrefetchedSwitchConfig());
    EXPECT_FALSE(ConfigCache::read());
    EXPECT_FALSE(cachedPersonalConfig());
    EXPECT_FALSE(TunnelConfigFile::read());
    EXPECT_FALSE(VPNEntries::shared().storedBlock());
    EXPECT_FALSE(PendingAssignment::stored());
    EXPECT_FALSE(Files::read(logFile));
    EXPECT_EQ(AppliedNode::host(), "");
    EXPECT_FALSE(world.vpn.profiles().first().configuration.contains("config"));
    EXPECT_FALSE(world.vpn.profiles().first().isOnDemandEnabled);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);

    outcome(vpn().handleAccountDeleted());
    EXPECT_TRUE(world.vpn.profiles().isEmpty());
}

TEST_F(PersonalConfigTest, ARefreshFromBeforeAPickStoresNothing)
{
    auto &locations = VPNLocationService::shared();
    service.troubles = {{.path = "/api/vpn/subscription", .delay = 2}};
    config().cache.refreshConfigCacheInBackground({});
    pass(1s);
    outcome(locations.selectLocation("de-fra", false));
    pass(5s);
    EXPECT_FALSE(ConfigCache::read());
    EXPECT_TRUE(locations.configsStaleSinceLocationChange);

    config().cache.refreshConfigCacheInBackground({});
    pass(5s);
    EXPECT_EQ(configHost(ConfigCache::read().value_or("")), "de-fra.localhost");
    EXPECT_FALSE(locations.configsStaleSinceLocationChange);

    storePersonalConfig(own);
    outcome(locations.selectLocation("us-nyc", false));
    config().cache.refreshConfigCacheInBackground({});
    pass(5s);
    EXPECT_TRUE(locations.configsStaleSinceLocationChange) << "the stored one is still the old location's";
}

TEST_F(PersonalConfigTest, ATunnelRegistersADeviceWithoutAnAccountButNeverAfterASignOut)
{
    Defaults::standard().set("hasShownAppleSignInGate", true);
    APIClient::shared().clearAuthToken();
    for (const bool signedOut : {true, false}) {
        ServiceChannelGate::markSignedOutDeliberately(signedOut);
        config().cache.refreshCachedConfigAfterConnect();
        pass(1s);
        EXPECT_EQ(APIClient::shared().hasAuthToken(), !signedOut);
        EXPECT_EQ(ConfigCache::read().has_value(), !signedOut);
    }
}

TEST_F(PersonalConfigTest, TheServiceMovesARunningTunnelAtTheNextCheck)
{
    connectWithoutEntries();
    BackgroundRefresh::shared().start();
    pass(601s, 20s);
    EXPECT_EQ(service.asked("/vpn/assignment"), 1);
    EXPECT_EQ(world.vpn.starts.size(), 1);
    vpn().checkAssignment("foreground", false);

    await(api::selectVPNLocation({}, "de-fra"));
    pass(600s, 20s);
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_EQ(service.asked("/vpn/assignment"), 2);
    EXPECT_EQ(configHost(appGroupZuriruConfig()), "de-fra.localhost");
    EXPECT_EQ(world.vpn.starts.size(), 2);
    EXPECT_EQ(ServerLocationsVersion::stored(), "1");
}

TEST_F(PersonalConfigTest, ANewVersionOfTheLocationsIsLoadedAtOnce)
{
    await(VPNLocationService::shared().loadLocations());
    for (const auto &[ours, loads] : {std::pair{"1", 1}, {"0", 2}}) {
        Defaults::standard().set("vpn_locations_cache_v2_version", QString(ours));
        vpn().checkAssignment("foreground", true);
        pass(1s);
        EXPECT_EQ(service.asked("/vpn/locations"), loads);
    }
}

TEST_F(PersonalConfigTest, TheCheckPassesTheTunnelsEventsOnAndRenewsARefusedToken)
{
    queueClientEvent({.key = "assignment_poll", .reason = "poll", .result = "unauthorized", .context = {{"a", "b"}}});
    vpn().checkAssignment("cold_start", true);
    pass(1s);
    vpn().checkAssignment("again", true);
    pass(1s);
    ASSERT_EQ(events("assignment_poll").size(), 1);
    EXPECT_EQ(events("assignment_poll").first().context["a"], "b");
    EXPECT_EQ(service.asked("/auth/refresh"), 1);
}

TEST_F(PersonalConfigTest, ADeadLocationIsLeftAlsoWhenNoReplacementComes)
{
    connectWithoutEntries();
    await(api::selectVPNLocation({}, "de-fra"));
    service.troubles = {{.path = "/vpn/assignment", .silent = true}};
    outcome(config().leaveDeadLocation());
    ASSERT_TRUE(passUntilShown(VPNStatus::connected));
    EXPECT_EQ(configHost(appGroupZuriruConfig()), "de-fra.localhost");
    EXPECT_EQ(AppGroup::defaults().get("vpnReplacementAsksInChain", 0), 0);
}

TEST_F(PersonalConfigTest, TooManyDevicesAreToldAnewEachTimeUntilTheServiceAnswers)
{
    auto &accounts = service.accounts;
    auto &account = accounts.ofDevice("0B7F3E52-51C6-4E0D");
    for (int i = 0; i < Accounts::deviceLimit; ++i) {
        const auto id = "OTHER-DEVICE-" + QString::number(i);
        const auto token = *APIClient::shared().getAuthToken();
        APIClient::shared().clearAuthToken();
        await(api::authWithDevice(id, "PC", "macos"));
        APIClient::shared().saveAuthToken(token);
        accounts.merge(accounts.ofDevice(id), account);
    }
    EXPECT_THROW(outcome(config().fetchVPNConfig("test")), APIError);
    const auto first = vpn().deviceLimitBlock.get();
    ASSERT_TRUE(first);
    EXPECT_EQ(std::pair(first->current, first->limit), std::pair(6LL, 5LL));
    EXPECT_ANY_THROW(outcome(vpn().connect()));
    EXPECT_NE(vpn().deviceLimitBlock.get(), first);

    accounts.removeDevice(account, accounts.devicesOf(account).last().id);
    EXPECT_TRUE(connect());
    EXPECT_FALSE(vpn().deviceLimitBlock.get());
}
