#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/account/MessagingAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/catalogue/CatalogueAPI.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/diagnosis/DiagnosticsAPI.h"
#include "TAVICore/events/ReportsAPI.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVICore/testing/ServiceTest.h"

namespace {

/// A service that gives one answer to everything.
class OperationsTest : public ServiceTest {
protected:
    OperationsTest()
    {
        api.saveAuthToken("token");
        service.answer = [this](const Request &) { return answer; };
    }

    /// What a call sends, "POST /auth/login {…}".
    template <class T> QString sent(Task<T> call)
    {
        const auto before = service.requests.size();
        errorOf(std::move(call));
        if (service.requests.size() == before)
            return "nothing";
        const auto &request = service.requests.last();
        return QString("%1 %2 %3")
            .arg(request.method, request.url.mid(QString("/api/mobile").size()),
                 QString::fromUtf8(request.body.value_or("")))
            .trimmed();
    }

    TestAnswer answer{.body = "{}"};
};

} // namespace

TEST_F(OperationsTest, SayWhatTheyWereGiven)
{
    auto &program = Program::shared();
    program.version = "4.2";
    program.machineModel = "model";
    const auto deviceId = SharedAuthKeychain::getOrCreateDeviceId();
    const std::pair<QString, QString> cases[] = {
        {sent(api::authWithGoogle("t", {.confirmMerge = false})),
         QStringLiteral(R"(POST /auth/google {"appId":"%1","appVersion":"4.2","confirmMerge":false,"deviceId":"%2",)"
                        R"("deviceModel":"model","idToken":"t","osVersion":"%3","platform":"macos"})")
             .arg(program.identifier, deviceId, program.osVersion)},
        {sent(api::exchangeB2BToken("l", "d")),
         R"(POST /auth/b2b-token {"app_version":"4.2","device_id":"d","login_token":"l","platform":"ios"})"},
        {sent(api::verifyEmailCode("a@b.de", "12", "d", EmailCodeIntent::merge)),
         R"(POST /auth/verify-code {"code":"12","deviceId":"d","email":"a@b.de","intent":"merge","platform":"macos"})"},
        {sent(api::mergeWithEmail(" A@b.de\n", "p", false)), R"(POST /auth/login {"email":"a@b.de","password":"p"})"},
        {sent(api::login(" A@b.de", "p")), R"(POST /auth/login {"email":" A@b.de","password":"p"})"},
        {sent(api::linkWithApple("t", {})), R"(POST /auth/link-apple {"identityToken":"t"})"},
        {sent(api::previewMergeQR({}, {})), R"(POST /auth/qr/authorize {"preview":true})"},
        {sent(api::authorizeMergeShortCode("12")), R"(POST /auth/qr/authorize {"shortCode":"12"})"},
        {sent(api::deviceHadAccount("a b&c=d")), "GET /auth/device-status?deviceId=a%20b%26c%3Dd"},
        {sent(api::removeDevice("a/b?")), "DELETE /user/devices/a%2Fb%3F"},
        {sent(api::searchUsers(" anna\n", 20, 40)), "GET /users/search?q=anna&limit=20&offset=40"},
        {sent(api::registerDevice("t", {.platform = "macos"})),
         R"(POST /device/register {"deviceId":")" + deviceId + R"(","fcmToken":"t","platform":"macos"})"},
        {sent(api::fetchVPNConfig("New York")), "GET /vpn/config?location=New%20York"},
        {sent(api::fetchVPNEntriesUpdates(3)), "GET /vpn/config/updates?v=0&cur=3"},
        {sent(api::selectVPNLocation({}, "de")), R"(POST /vpn/location {"group":"de"})"},
        {sent(api::fetchLifecycleNext("app open", "")), "GET /lifecycle-next?trigger=app%20open"},
        {sent(api::fetchLifecycleNext("a&b", "de")), "GET /lifecycle-next?trigger=a%26b&lang=de"},
        {sent(api::fetchLifecycleDebugParams("de")), "GET /lifecycle-debug-params?lang=de"},
        {sent(api::fetchCards("")), "GET /cards?lang="},
        {sent(api::versionGate("macos")), "GET /config/version-gate?platform=macos"},
    };
    for (const auto &[request, expected] : cases)
        EXPECT_EQ(request, expected);

    LocalizationManager::shared().setLanguage("zh-Hans");
    EXPECT_EQ(sent(api::fetchLegalDocuments()), "GET /legal?lang=zh");
}

TEST_F(OperationsTest, AnIdentityWithAnAccountOfItsOwnSignsInAlone)
{
    answer.status = 409;
    const IdentitySignIn joining{.attachBearer = true, .retryStandaloneOnConflict = true};
    EXPECT_TRUE(errorOf(api::authWithGoogle("t", joining))->isConflict());
    ASSERT_EQ(service.requests.size(), 2);
    EXPECT_EQ(service.requests[0].headers.value("Authorization"), "Bearer token");
    EXPECT_TRUE(service.requests[1].headers.value("Authorization").isNull());
    EXPECT_EQ(service.requests[0].body, service.requests[1].body);

    errorOf(api::authWithGoogle("t", {.attachBearer = true}));
    errorOf(api::authWithApple("t", {}, {}, {}, {.retryStandaloneOnConflict = true}));
    EXPECT_EQ(service.requests.size(), 4);
}

TEST_F(OperationsTest, ADeviceSignsInOnlyAsItself)
{
    world.keychain.locked = true;
    SharedAuthKeychain::getOrCreateDeviceId();
    EXPECT_EQ(errorOf(api::authWithDevice("d", "n", "macos"))->kind, APIError::DeviceIdUnavailable);
    EXPECT_TRUE(service.requests.isEmpty());
}

TEST_F(OperationsTest, WhatIsSaidToBeDoneIsDone)
{
    answer.body = R"({"success": false, "message": "Not now"})";
    EXPECT_EQ(errorOf(api::deleteAccount())->errorDescription(), "Not now");
    EXPECT_EQ(errorOf(api::removeDevice("1"))->errorDescription(), "Not now");
    answer.status = 500;
    EXPECT_FALSE(errorOf(api::cancelMergeQR("t", {})));
    EXPECT_FALSE(errorOf(api::unregisterDevice("t", "old token")));
    EXPECT_EQ(service.requests.last().headers.value("Authorization"), "Bearer old token");
}

TEST_F(OperationsTest, AProfileIsKeptForTheNextStart)
{
    answer.body = R"({"id": 5, "role": "admin", "createdAt": "2025-03-01T12:00:05.250Z"})";
    const auto profile = await(api::fetchProfile());
    EXPECT_EQ(UserProfileCache::load()->createdAt, profile.createdAt);
    EXPECT_TRUE(UserRoleCache::isAdmin());
    answer.body = "\xEF\xBB\xBF"
                  R"({"success": true, "deviceId": 42})";
    await(api::registerDevice("t", {}));
    EXPECT_EQ(CurrentDeviceRow::load(), "42");
}

TEST_F(OperationsTest, AConfigurationSaysMoreThanItself)
{
    QString moved;
    api.vpnLocationChangedHandler = [&](const VPNLocationChanged &change) { moved = change.group.value_or(""); };
    VPNEntries::shared().enabled = true;
    answer.body =
        R"({"success": true, "assignedGroup": "fr", "assignment": {"assignedBy": "health"}, "reconnect": "now",
        "policy": {}, "locationChanged": {"group": "de"}, "entries": {"v": 3, "entries": [], "order": [],
        "credentials": {"username": "u", "password": "p"}}})";
    auto config = await(api::fetchVPNConfig());
    EXPECT_EQ(config.group(), "fr");
    EXPECT_EQ(config.assignedBy(), "health");
    EXPECT_EQ(config.reconnect, "now");
    EXPECT_TRUE(config.policy);
    EXPECT_EQ(moved, "de");
    EXPECT_TRUE(config.entriesSaved);
    EXPECT_EQ(sent(api::fetchVPNEntriesUpdates()), "GET /vpn/config/updates?v=3");

    answer.body = R"({"success": true})";
    config = await(api::fetchVPNConfig());
    EXPECT_FALSE(config.group() || config.assignedBy() || config.policy || config.entriesSaved);
}

TEST_F(OperationsTest, EntriesMayBeGivenInsideTheTunnelOnly)
{
    answer = {.status = 403, .body = R"({"error": "zuriru_required"})"};
    EXPECT_EQ(await(api::fetchVPNEntriesUpdates()).kind, VPNEntriesUpdate::zuriruRequired);
    answer.body = R"({"reason": "device_limit"})";
    EXPECT_EQ(errorOf(api::fetchVPNEntriesUpdates())->kind, APIError::DeviceLimitReached);
    answer = {.body = R"({"unchanged": true, "v": 9})"};
    EXPECT_EQ(errorOf(api::fetchVPNEntriesUpdates())->kind, APIError::InvalidResponse);

    answer = {.status = 401};
    answer.headers.set("X-TAVI-Via-Zuriru", "0");
    const auto alive = await(api::vpnAlive());
    EXPECT_EQ(alive.status, 401);
    EXPECT_EQ(alive.viaZuriru, false);
}

TEST_F(OperationsTest, AListOfConfigurationsHasAName)
{
    const auto config = [](const char *name) { return QByteArray(" trusttunnel://u:p@host?x#") + name + "\r\n"; };
    struct Case {
        const char *header;
        const char *value;
        QByteArray body;
        std::optional<QString> name;
    };
    const QList<Case> cases = {
        {"profile-title", "", config("A"), ""},
        {"Content-Disposition", "attachment; filename=\"Home.txt\"", config("A"), "Home"},
        {"Content-Disposition", "attachment; filename=\"Home", config("A"), "A"},
        {"subscription-userinfo", "upload=0; name=Work; total=1", config("A"), "Work"},
        {"X-TAVI-Served-Group", "de", config("My%20Server"), "My Server"},
        {"X-TAVI-Served-Group", "de", config("%ff"), "%ff"},
        {"X-TAVI-Served-Group", "de",
         config("Office - DE") + config("Office - NL").replace("\r\n", "\u2028") + config("Office - US"), "Office"},
        {"X-TAVI-Served-Group", "de", config("🇩🇪 Berlin") + config("🇩🇰 Aarhus"), {}},
        {"X-TAVI-Served-Group", "de", "# nothing\nTRUSTTUNNEL://x\n", {}},
    };
    for (const auto &[header, value, body, name] : cases) {
        answer = {.body = body};
        answer.headers.set(header, value);
        const auto list = await(api::fetchSubscriptionConfigsWithName(service.url("/list", "api.example")));
        EXPECT_EQ(list.name, name) << value << body.constData();
        EXPECT_EQ(list.configs.size(), body.count(" trusttunnel://"));
        EXPECT_EQ(list.servedGroup == "de", answer.headers.value("X-TAVI-Served-Group") == "de");
    }
    EXPECT_TRUE(service.requests.last().headers.value("Authorization").isNull());
    EXPECT_TRUE(service.requests.last().headers.value("X-Device-Id").isNull());

    const std::pair<TestAnswer, APIError::Kind> failures[] = {
        {{.status = 401}, APIError::HttpError},
        {{.body = "\xff"}, APIError::DecodingError},
        {{.body = QByteArray(5 << 20, '\n')}, APIError::DecodingError},
        {{.body = "\n <!DOCTYPE html>"}, APIError::DecodingError},
    };
    for (const auto &[failure, kind] : failures) {
        answer = failure;
        EXPECT_EQ(errorOf(api::fetchSubscriptionConfigs(service.url("/list", "api.example")))->kind, kind);
    }
    for (const auto *address : {"no address", "https://api.example/a list"})
        EXPECT_EQ(errorOf(api::fetchSubscriptionConfigs(address))->kind, APIError::InvalidURL);
}

TEST_F(OperationsTest, ProtectionAndItsPicturesLieOnTheServicesHost)
{
    const auto asked = [&](auto call) {
        errorOf(std::move(call));
        const auto &request = service.requests.last();
        return request.url + ' ' + QString::fromUtf8(request.body.value_or(""));
    };
    EXPECT_EQ(asked(api::fetchDNSProtection("2025-03-01", "PT_br")),
              "/api/account/protection?today=2025-03-01&lang=pt ");
    EXPECT_EQ(asked(api::updateDNSProtection({.today = "d"})), R"(/api/account/protection {"today":"d"})");
    EXPECT_EQ(asked(api::deleteDNSProtectionException({}, "d", "en")),
              R"(/api/account/protection/exceptions/delete?lang=en {"all":true,"today":"d"})");
    EXPECT_EQ(asked(api::deleteDNSProtectionException("a.example", "d", "en")),
              R"(/api/account/protection/exceptions/delete?lang=en {"domain":"a.example","today":"d"})");
    EXPECT_EQ(asked(api::fetchBypassSiteIcon("icons/a.png")), "/icons/a.png ");

    const std::tuple<int, const char *, const char *, bool> icons[] = {{200, "IMAGE/png", "x", true},
                                                                       {200, "text/html", "x", false},
                                                                       {200, "image/png", "", false},
                                                                       {404, "", "", false}};
    for (const auto &[status, type, body, isThere] : icons) {
        answer = {.status = status, .body = body};
        answer.headers.set("Content-Type", type);
        EXPECT_EQ(await(api::fetchBypassSiteIcon("/a.png")).has_value(), isThere) << status << type;
    }
    answer = {.status = 500};
    EXPECT_EQ(errorOf(api::fetchBypassSiteIcon("/a.png"))->httpStatusCode, 500);
}

TEST_F(OperationsTest, RulesAreFetchedOnlyWhenTheyAreNew)
{
    answer = {.body = "rules"};
    answer.headers.set("ETag", "v1");
    const auto rules = await(api::fetchSafariRules({}));
    EXPECT_EQ(rules.payload, "rules");
    EXPECT_EQ(rules.etag, "v1");
    answer = {.status = 304};
    EXPECT_EQ(await(api::fetchSafariRules(rules.etag)).kind, SafariRulesFetch::notModified);
    EXPECT_EQ(service.requests.last().headers.value("If-None-Match"), "v1");
    answer = {.status = 404};
    EXPECT_EQ(await(api::fetchSafariRules("")).kind, SafariRulesFetch::noRulesYet);
    EXPECT_TRUE(service.requests.last().headers.value("If-None-Match").isNull());
    answer = {.status = 204};
    EXPECT_EQ(errorOf(api::fetchSafariRules({}))->kind, APIError::DecodingError);
}

TEST_F(OperationsTest, OnlyASurePublicAddressIsTrusted)
{
    const std::pair<const char *, bool> cases[] = {{R"({"success": true, "ip": "8.8.8.8"})", true},
                                                   {R"({"success": false, "ip": "8.8.8.8"})", false},
                                                   {R"({"success": true, "ip": "10.1.2.3"})", false},
                                                   {R"({"success": true, "ip": "2a00:1450::1"})", false},
                                                   {R"({"success": true})", false}};
    for (const auto &[reply, isTrusted] : cases) {
        answer.body = reply;
        EXPECT_EQ(await(api::fetchPublicIPStrict()).has_value(), isTrusted) << reply;
    }
    EXPECT_EQ(await(api::fetchExitIPInfo()).ip(), "---");
    EXPECT_TRUE(service.requests.last().headers.value("Authorization").isNull());
    EXPECT_EQ(service.requests.last().headers.value("Cache-Control"), "no-cache");
}

TEST_F(OperationsTest, AMissingTargetListSaysWhy)
{
    const std::pair<TestAnswer, int> cases[] = {{{.body = "{}"}, 200},
                                                {{.body = "[]"}, 200},
                                                {{.status = 503, .body = "{}"}, 503},
                                                {{.status = 403, .body = R"({"reason": "device_limit"})"}, 0}};
    for (const auto &[reply, status] : cases) {
        answer = reply;
        const auto targets = await(api::getDiagnosticTargets());
        EXPECT_EQ(targets.status, status);
        EXPECT_EQ(targets.targets != nullptr, answer.status == 200 && answer.body == "{}");
    }
}

TEST_F(OperationsTest, ReportsBotherNobody)
{
    answer.status = 500;
    EXPECT_EQ(sent(api::reportOnboardingStage("")), "nothing");
    EXPECT_NE(sent(api::reportOnboardingStage("welcome")), "nothing");
    EXPECT_EQ(sent(api::reportOnboardingStage("welcome")), "nothing");
    EXPECT_FALSE(errorOf(api::reportTransitionEvent("e", "s")));
    EXPECT_FALSE(errorOf(api::reportAppLaunched("device")));
    EXPECT_TRUE(service.requests.last().headers.value("Authorization").isNull());
}
