#include "DevService/DevService.h"
#include "Platform/testing/TestWorld.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/account/MessagingAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/catalogue/EntryProbe.h"
#include "TAVICore/catalogue/SignedVPNEntries.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/diagnosis/DiagnosticsAPI.h"
#include "TAVICore/events/ReportsAPI.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/prompts/PromptsAPI.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/usage/UsageAPI.h"

#include <gtest/gtest.h>

namespace {

/// An application that has the stand-in for its service, and signs in as a device.
class DevServiceTest : public testing::Test {
protected:
    DevServiceTest()
    {
        VPNEntries::shared().enabled = true;
        const auto reply = await(api::authWithDevice(deviceId, "PC", "macos"));
        EXPECT_TRUE(*reply.isNewUser);
        api.saveAuthToken(reply.token);
    }

    template <class T> static APIError errorOf(Task<T> call)
    {
        try {
            await(std::move(call));
        } catch (const APIError &error) {
            return error;
        }
        ADD_FAILURE() << "the call succeeded";
        return APIError(APIError::InvalidResponse);
    }

    /// Whatever the reply says, it has to be one.
    template <class T> static void expectReply(Task<T> call, std::source_location at = std::source_location::current())
    {
        try {
            await(std::move(call));
        } catch (const APIError &error) {
            ADD_FAILURE_AT(at.file_name(), int(at.line())) << error.what();
        }
    }

    /// How the entry of a location answers a probe.
    Task<QList<EntryProbe::Answer>> probe(const QString &group)
    {
        const auto &entry = service.catalogue.entryFor(group);
        return start(EntryProbe::run({{entry.addresses.first(), entry.name}}, 2.5s, 0.5s));
    }

    TestWorld world;
    DevService service;
    APIClient &api = APIClient::shared();
    const QString deviceId = SharedAuthKeychain::getOrCreateDeviceId();
};

} // namespace

TEST_F(DevServiceTest, ServesConfigurationLocationsAndEntries)
{
    const auto config = await(api::fetchVPNConfig());
    EXPECT_TRUE(config.entriesSaved);
    EXPECT_EQ(VPNEntries::shared().current()->entries, service.catalogue.entries.entries);
    EXPECT_TRUE(SignedVPNEntries::shared().current());

    const auto list = await(api::fetchSubscriptionConfigsWithName(*config.subscriptionUrl));
    ASSERT_EQ(list.configs.size(), 1);
    EXPECT_EQ(QUrl(list.configs.first()).host(), "nl-ams.localhost");

    EXPECT_TRUE(await(api::selectVPNLocation({}, "de-fra")).needsReconnect);
    const auto locations = await(api::fetchVPNLocations());
    EXPECT_EQ(locations.droppedLocationCount, 0);
    EXPECT_EQ(locations.selectedGroup, "de-fra");
    EXPECT_EQ(await(api::fetchVPNConfig()).group(), "de-fra");
    EXPECT_EQ(await(api::fetchVPNEntriesUpdates()).kind, VPNEntriesUpdate::unchanged);
}

TEST_F(DevServiceTest, EntriesAnswerProbes)
{
    EXPECT_TRUE(await(probe("nl-ams")).first().ok);
    EXPECT_FALSE(await(probe(Catalogue::dead)).first().ok);

    const auto late = probe(Catalogue::late);
    EXPECT_TRUE(waitUntil([&] { return service.catalogue.lateServer.arrivals == 1; }));
    world.advance(Catalogue::lateness);
    const auto answer = await(late).first();
    EXPECT_TRUE(answer.ok && *answer.late);
}

TEST_F(DevServiceTest, ASilentFirstHostCostsNoMoreThanTheHedge)
{
    service.troubles = {{.host = "localhost", .silent = true}};
    const auto locations = start(api::fetchVPNLocations());
    EXPECT_TRUE(waitUntil([&] { return service.asked("/vpn/locations") == 1; }));
    world.advance(3s);
    EXPECT_TRUE(await(locations).success);
}

TEST_F(DevServiceTest, MakesTheTroubleThatItIsToldTo)
{
    service.troubles = {{.path = "/user", .status = 403, .code = "ACCOUNT_FROZEN"},
                        {.path = "/vpn/config", .cutAfter = 100}};
    EXPECT_EQ(errorOf(api::fetchProfile()).kind, APIError::AccountNotAllowed);
    EXPECT_TRUE(await(api::fetchVPNLocations()).success);
    const auto cut = start(api::fetchVPNConfig());
    EXPECT_TRUE(waitUntil([&] { return service.asked("/vpn/config") == 1; }));
    world.advance(3s);
    EXPECT_EQ(errorOf(cut).underlyingURLError()->code, URLError::NetworkConnectionLost);
}

TEST_F(DevServiceTest, TokensEndAndHaveSuccessors)
{
    const auto first = api.getAuthToken();
    world.advance(13h);
    await(api::fetchUserDevices());
    const auto rotated = api.getAuthToken();
    EXPECT_NE(rotated, first);
    EXPECT_EQ(service.asked("/auth/refresh"), 0);

    world.advance(25h);
    EXPECT_EQ(await(api::fetchUserDevices()).devices.size(), 1);
    EXPECT_NE(api.getAuthToken(), rotated);
    EXPECT_EQ(service.asked("/auth/refresh"), 1);
}

TEST_F(DevServiceTest, AddressesBringPeopleIntoTheirAccounts)
{
    // The device's own account becomes the person's.
    await(api::requestEmailCode("anna@example.org", deviceId));
    const auto code = service.emailCodes["anna@example.org"].digits;
    EXPECT_EQ(errorOf(api::verifyEmailCode("anna@example.org", "", deviceId, EmailCodeIntent::create)).attemptsLeft, 4);
    const auto anna = await(api::verifyEmailCode("anna@example.org", code, deviceId, EmailCodeIntent::create));
    EXPECT_FALSE(*anna.accountSwitched);
    EXPECT_EQ(anna.user->displayEmail(), "anna@example.org");

    // Another's account joins hers only when she says so.
    auto &other = service.accounts.ofIdentity(Accounts::email, "work@example.org", Call());
    other.password = "secret";
    other.isKnown = true;
    EXPECT_EQ(errorOf(api::mergeWithEmail("work@example.org", "wrong", false)).httpStatusCode, 401);
    EXPECT_EQ(errorOf(api::mergeWithEmail("work@example.org", "secret", false)).kind,
              APIError::EmailBelongsToAnotherAccount);
    const auto merged = await(api::mergeWithEmail("work@example.org", "secret", true));
    EXPECT_EQ(merged.previousUserId, anna.user->id);
    EXPECT_EQ(merged.survivorUserId, other.profile.id);
    api.saveAuthToken(merged.token);
    EXPECT_EQ(await(api::fetchProfile()).email, "work@example.org");
}

TEST_F(DevServiceTest, KeepsWhatThePersonFiltersAndLetsPast)
{
    const QString today = "2025-03-01";
    EXPECT_FALSE(await(api::fetchDNSProtection(today)).adult->enabled);
    DNSProtectionChange change{.today = today};
    change.kinds[DNSProtectionCategory::adult] = true;
    change.countries = {{"ads", {{"de", false}}}};
    await(api::updateDNSProtection(change));
    EXPECT_EQ(errorOf(api::addDNSProtectionException({.domain = "none"}, "en")).httpStatusCode, 400);
    for (int i = 0; i < 2; ++i)
        await(api::addDNSProtectionException({.domain = "a.example"}, "en"));
    auto state = await(api::addDNSProtectionException({.domain = "b.example"}, "en"));
    EXPECT_TRUE(state.hasV2() && state.adult->enabled);
    EXPECT_FALSE(state.countries->blocks(DNSProtectionCategory::ads, "de"));
    EXPECT_TRUE(state.countries->blocks(DNSProtectionCategory::ads, "us"));
    EXPECT_EQ(state.exceptions->size(), 2);
    state = await(api::deleteDNSProtectionException("a.example", today, "en"));
    ASSERT_EQ(state.exceptions->size(), 1);
    EXPECT_EQ(state.exceptions->first().domain, "b.example");
    EXPECT_EQ(await(api::postDNSProtectionStats({{.date = today}})).accepted, 1);

    const auto rules = await(api::fetchSafariRules({}));
    EXPECT_EQ(rules.kind, SafariRulesFetch::rules);
    EXPECT_EQ(await(api::fetchSafariRules(rules.etag)).kind, SafariRulesFetch::notModified);

    auto bypass = await(api::getBypassSettings());
    bypass.domains = {"shop.example", "nonsense"};
    EXPECT_EQ(await(api::saveBypassSettings(bypass)).rejected, QStringList("nonsense"));
    EXPECT_EQ(await(api::getBypassSettings()).domains, QStringList("shop.example"));
    const auto icon = await(api::getBypassCatalog()).sites.first().iconUrl;
    EXPECT_TRUE(await(api::fetchBypassSiteIcon(*icon)));
}

TEST_F(DevServiceTest, WhatDevicesBlockedAddsUp)
{
    const auto tell = [](const QString &date, qint64 ads) {
        DNSProtectionDay day{.date = date, .byCountry = DNSProtectionCountryCounts{.ads = {{"de", ads}}}};
        day.counts[DNSProtectionCategory::ads] = ads;
        await(api::postDNSProtectionStats({day}));
    };
    tell("2025-03-01", 100);
    tell("2025-03-02", 5);
    tell("2025-03-02", 10);
    SharedAuthKeychain::deleteDeviceId();
    tell("2025-03-02", 1);
    const auto state = await(api::fetchDNSProtection("2025-03-02"));
    EXPECT_EQ(state.days.size(), 2);
    EXPECT_EQ(state.today[DNSProtectionCategory::ads], 11);
    EXPECT_EQ(state.total[DNSProtectionCategory::ads], 111);
    EXPECT_EQ(state.byCountry->total.ads.value("de"), 111);
}

TEST_F(DevServiceTest, WhatIsPersonalNeedsAToken)
{
    const auto code = await(api::generateMergeQR());
    const auto first = await(api::fetchProfile()).id;
    api.clearAuthToken();
    EXPECT_EQ(errorOf(api::fetchVPNUsageStats()).httpStatusCode, 401);
    EXPECT_EQ(errorOf(api::fetchVPNDailyUsage(7)).httpStatusCode, 401);
    expectReply(api::fetchLegalDocuments());

    // A code leads into its account also from one that is more than a device's.
    api.saveAuthToken(await(api::registerAccount("anna@example.org", "secret", {})).token);
    EXPECT_EQ(await(api::loginWithQR(code.token, {})).survivorUserId, first);
}

TEST_F(DevServiceTest, AnswersEveryOperation)
{
    api.apiErrorLogger = [](const QString &path, int status) { ADD_FAILURE() << path.toStdString() << ' ' << status; };
    EXPECT_TRUE(await(api::fetchPublicIPStrict()));
    expectReply(api::vpnAlive());
    expectReply(api::fetchVPNEntriesUpdates());
    expectReply(api::fetchVPNNetLists());
    expectReply(api::fetchVPNEndpoints());
    expectReply(api::fetchVPNUsageStats());
    expectReply(api::fetchVPNDailyUsage(30));
    const auto configToken = QUrl(*await(api::fetchVPNConfig()).subscriptionUrl).fileName();
    expectReply(api::fetchSubscriptionByConfigToken(configToken));
    expectReply(api::authByConfigToken(configToken));

    expectReply(api::fetchSDKConfig());
    expectReply(api::fetchCards("en"));
    expectReply(api::fetchLifecycleScreens("en"));
    expectReply(api::fetchLifecycleNext("start"));
    expectReply(api::fetchLifecycleDebugParams());
    expectReply(api::lifecyclePushAck("1"));
    expectReply(api::markLifecycleScreenShown("1"));
    expectReply(api::fetchNetworkPolicy());
    expectReply(api::fetchPushReminderConfig());
    expectReply(api::fetchAppRatingConfig());
    expectReply(api::fetchCabinetLinksConfig());
    expectReply(api::fetchVpnInfraIPs());
    expectReply(api::versionGate("macos"));
    expectReply(api::reserveSpeedTest());
    expectReply(api::reportSpeedTest({}));
    expectReply(api::fetchLegalDocuments());

    EXPECT_EQ(await(api::getDiagnosticTargets()).targets->locations->size(), 6);
    expectReply(api::postDiagnostics({}));
    expectReply(api::reportAppLaunched(deviceId));
    expectReply(api::sendAcquisitionServerSide("friend", deviceId));
    expectReply(api::reportVpnFailure({}));
    expectReply(api::reportOnboardingStage("welcome"));
    expectReply(api::reportTransitionEvent("connected", "first"));

    expectReply(api::updateProfile({.name = "Anna"}));
    expectReply(api::registerDevice("push", {.platform = "macos"}));
    expectReply(api::unregisterDevice("push"));
    expectReply(api::updateDeviceLanguage("push", "en"));
    expectReply(api::reportNotificationPermission({.deviceId = deviceId}));
    expectReply(api::sendHeartbeat({.deviceId = deviceId}));
    expectReply(api::generateAuthDeeplink("settings", {}));
    expectReply(api::matrixLogin());
    expectReply(api::reportClient("app"));
    expectReply(api::fetchTurnCredentials());
    expectReply(api::registerVoipToken("push", "app"));
    expectReply(api::registerVoipPusher("push", "app"));
    expectReply(api::searchUsers("anna", 10, 0));

    expectReply(api::authWithGoogle("anna", {.attachBearer = true}));
    expectReply(api::linkWithApple("anna", {}));
    expectReply(api::exchangeB2BToken("partner", deviceId));
    expectReply(api::deviceHadAccount(deviceId));
    expectReply(api::registerAccount("anna@example.org", "secret", "Anna"));
    expectReply(api::forgotPassword("anna@example.org"));
    expectReply(api::attributeAffiliate("friend"));
    const auto code = await(api::generateMergeQR());
    expectReply(api::previewMergeQR({}, code.shortCode));
    expectReply(api::authorizeMergeQR(code.token));
    expectReply(api::loginWithQR(await(api::generateMergeQR()).token, {}));
    expectReply(api::deleteAccount());
}
