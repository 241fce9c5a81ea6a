/*
 * Plays a service that refuses an old token, and checks when the client renews it, repeats a call
 * or ends the session. The tests set answers and the accepted token in the fixture, start calls,
 * wait until the service has the request, and only then move the test clock. That order matters,
 * because an answer is built when its request arrives, and later changes touch only later
 * requests. Two counters, of refresh requests and of expiry events, tell a silent renewal from the
 * end of a session.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/connection/BypassAPI.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/testing/ServiceTest.h"

namespace {

/// A service that takes one token, and gives it to whoever asks for a fresh one. The person holds an old one.
class APIClientTest : public ServiceTest {
protected:
    APIClientTest()
    {
        // This saves the token that the service refuses, so a first ordinary call runs through the
        // whole path: 401, refresh, and the same call again with "new".
        api.saveAuthToken("old");
        service.answer = [this](const Request &request) {
            if (request.url == "/api/mobile/auth/refresh")
                return refresh();
            return request.headers.value("Authorization") == "Bearer " + goodToken ? onSuccess : onOldToken;
        };
    }

    TestAnswer refresh()
    {
        // It counts on arrival, before any delay of the answer, so a test can wait for refreshes
        // == 1 while the refresh is still under way.
        ++refreshes;
        auto answer = onRefresh;
        // The token is written into a copy of the answer at this moment. A goodToken changed later
        // doesn't alter a reply already on its way, and a failing status carries a token too.
        answer.body = R"({"token":")" + goodToken.toUtf8() + R"("})";
        return answer;
    }

    /// What a call made now ends with.
    int call()
    {
        // A call without an error counts as 200, and an error that has no HTTP status as 0, so a
        // network failure can't be mistaken for a 401.
        const auto error = errorOf(api::fetchUserDevices());
        // The expiry event may follow the reply, so pending work has to run before a test reads
        // the counters.
        settle();
        return error ? error->httpStatusCode.value_or(0) : 200;
    }
    /// A call that the service has received, and is still thinking about.
    Task<UserDevicesResponse> beginCall()
    {
        // The count is taken before the start, or a request sent at once would be missed by the
        // wait below.
        const auto count = service.requests.size();
        const auto call = start(api::fetchUserDevices());
        waitUntil([&] { return service.requests.size() > count; });
        return call;
    }

    QString goodToken = "new";
    TestAnswer onSuccess{.body = R"({"success":true,"devices":[]})"};
    TestAnswer onOldToken{.status = 401};
    TestAnswer onRefresh;
    int refreshes = 0;
    int expiries = 0;
    // The observation is kept as a member, so that it counts for the whole test.
    const Observation seen = observe<AuthTokenExpired>([this] { ++expiries; });
};

} // namespace

TEST_F(APIClientTest, TwoHundredCallsAtExpiryCauseOneRefreshAndNoSignOut)
{
    // All 200 calls are made while "old" is stored. Their refusals have to share one refresh, and
    // each call then succeeds with the token it brought.
    QList<Task<UserDevicesResponse>> calls;
    for (int i = 0; i < 200; ++i)
        calls << api::fetchUserDevices();
    EXPECT_EQ(await(all(calls)).size(), 200);
    EXPECT_EQ(refreshes, 1);
    EXPECT_EQ(expiries, 0);
    EXPECT_EQ(api.getAuthToken(), "new");
}

TEST_F(APIClientTest, ALateRefusalOfAnOlderTokenOnlyRepeatsTheCall)
{
    onOldToken.delay = 2s;
    const auto late = beginCall();
    // The first call has already been given its delayed refusal, so this reset concerns only the
    // calls that follow.
    onOldToken.delay = 0s;
    EXPECT_EQ(call(), 200);
    EXPECT_EQ(refreshes, 1);
    // The 401 for "old" arrives now, when "new" is already stored. The refused token isn't the
    // current one, so the call is repeated without a second refresh.
    world.advance(2s);
    EXPECT_EQ(errorOf(late), std::nullopt);
    EXPECT_EQ(refreshes, 1);
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, AFreshTokenThatIsRefusedEndsTheSession)
{
    EXPECT_EQ(call(), 200);
    goodToken = "newer";
    // A token refused less than 5 seconds after its renewal isn't renewed again. At 4.9 s the call
    // ends with 401 and the session expires, and at 5.0 s, reached below, a refresh is allowed.
    world.advance(4.9s);
    EXPECT_EQ(call(), 401);
    EXPECT_EQ(expiries, 1);
    EXPECT_EQ(refreshes, 1);
    // Setting the wall clock ahead by an hour doesn't make the token older. Its age is measured in
    // time that has really passed.
    world.clock.jump(3600s);
    EXPECT_EQ(call(), 401);
    world.advance(0.1s);
    EXPECT_EQ(call(), 200);
    EXPECT_EQ(refreshes, 2);
}

TEST_F(APIClientTest, ATokenThatHasEndedInTheComputersSleepIsRenewed)
{
    EXPECT_EQ(call(), 200);
    goodToken = "newer";
    // Time spent asleep does count towards the age, unlike a clock that is merely set. After 25
    // hours the refusal leads to a second refresh instead of an expiry.
    world.clock.sleep(25h);
    EXPECT_EQ(call(), 200);
    EXPECT_EQ(refreshes, 2);
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, AsIsOneThatEndedBeforeItsArrival)
{
    onRefresh.delay = 1s;
    const auto early = beginCall();
    ASSERT_TRUE(waitUntil([&] { return refreshes == 1; }));
    // The reply on its way already holds "new", so the service stops taking that token before the
    // client receives it.
    goodToken = "newer";
    world.clock.sleep(25h);
    world.advance(1s);
    // The repeated call is refused with a token that has just arrived. It fails, but the token
    // isn't treated as fresh, so the session stays and the next call can renew it.
    EXPECT_EQ(errorOf(early)->httpStatusCode, 401);
    settle();
    EXPECT_EQ(expiries, 0);
    onRefresh.delay = 0s;
    EXPECT_EQ(call(), 200);
}

TEST_F(APIClientTest, OnlyARefusedRefreshEndsTheSession)
{
    for (const int status : {500, 403}) {
        refreshes = expiries = 0;
        // A 500 leaves the session alone, so no expiry is expected. A 403 refuses the refresh
        // itself, so each failed call brings one.
        const int expected = status == 403;
        onRefresh.status = status;
        EXPECT_EQ(call(), 401);
        EXPECT_EQ(expiries, expected);
        // After a failed refresh the next one waits 30 seconds. At 29.9 s the call fails with the
        // count still at 1, and at 30.0 s it rises to 2.
        world.advance(29.9s);
        EXPECT_EQ(call(), 401);
        EXPECT_EQ(expiries, 2 * expected);
        EXPECT_EQ(refreshes, 1);
        world.advance(0.1s);
        EXPECT_EQ(call(), 401);
        EXPECT_EQ(refreshes, 2);
        // Saving a token also lifts that wait. Without it the next round, which begins at the same
        // moment, would find no refresh allowed and its count would stay at 0.
        api.saveAuthToken("old");
    }
}

TEST_F(APIClientTest, AllWhoWaitedForARefusedRefreshEndTheSessionOnce)
{
    onRefresh = {.status = 403, .delay = 1s};
    const QList calls{start(api::fetchUserDevices()), start(api::fetchUserDevices()), start(api::fetchUserDevices())};
    // Four requests are the three refused calls and their one shared refresh. Before that point
    // some call might not be waiting for the refresh yet.
    ASSERT_TRUE(waitUntil([&] { return refreshes == 1 && service.requests.size() == 4; }));
    world.advance(1s);
    for (const auto &call : calls)
        EXPECT_EQ(errorOf(call)->httpStatusCode, 401);
    settle();
    EXPECT_EQ(expiries, 1);
}

TEST_F(APIClientTest, ARefreshIsOfItsSessionAlone)
{
    onRefresh.delay = 2s;
    const auto refreshing = start(api::fetchUserDevices());
    waitUntil([&] { return refreshes == 1; });
    // The sign-out comes while the refresh is under way. Its token must not be stored when it
    // arrives, or the person would be signed in again.
    api.clearAuthToken();
    world.advance(2s);
    EXPECT_EQ(errorOf(refreshing)->httpStatusCode, 401);
    EXPECT_FALSE(api.hasAuthToken());

    // The second person's 401 comes right after the first one's refresh.
    onRefresh.delay = 0s;
    for (const auto *token : {"anna's", "ben's"}) {
        api.saveAuthToken(token);
        // The epoch is taken after the token is saved. It must still be current after the call,
        // since a renewal stays within the same account's session.
        const AccountEpoch session;
        EXPECT_EQ(call(), 200);
        EXPECT_TRUE(session.isCurrent());
    }
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, NothingCrossesToTheNextAccount)
{
    service.answer = [](const Request &request) {
        // DELETE is refused and the rest succeed, each with data and a new token that would be
        // stored if the account were still the same. The delay leaves time to change accounts.
        TestAnswer answer{.status = request.method == "DELETE" ? 401 : 200,
                          .body = R"({"success": true, "id": 5, "role": "admin", "deviceId": 42})",
                          .delay = 2s};
        answer.headers.set("X-New-Token", "the first account's");
        return answer;
    };
    const auto deletion = start(api::deleteAccount());
    const auto profile = start(api::fetchProfile());
    const auto registration = start(api::registerDevice("push", {}));
    waitUntil([&] { return service.requests.size() == 3; });
    api.saveAuthToken("another account's");
    world.advance(2s);
    EXPECT_EQ(errorOf(deletion)->httpStatusCode, 401);
    // Each reply to the former account is handled in its own way: the deletion passes on its 401
    // without a refresh, the profile ends as cancelled, and the registration succeeds but leaves
    // no device row behind.
    EXPECT_EQ(errorOf(profile)->underlyingURLError()->code, URLError::Cancelled);
    EXPECT_EQ(errorOf(registration), std::nullopt);
    // Still three requests: nothing was refreshed or repeated with the other account's token.
    EXPECT_EQ(service.requests.size(), 3);
    EXPECT_FALSE(UserProfileCache::load() || UserRoleCache::isAdmin() || CurrentDeviceRow::load());
    EXPECT_EQ(api.getAuthToken(), "another account's");
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, AReplyToTheLeaverSignsNobodyIn)
{
    api.clearAuthToken();
    service.answer = [](const Request &) {
        TestAnswer answer;
        answer.headers.set("X-New-Token", "the leaver's next");
        return answer;
    };
    // The token is passed in by hand because none is stored any more. It is sent with the request,
    // but the rotated one in the reply isn't kept.
    await(api::saveBypassSettings({}, "the leaver's"));
    EXPECT_EQ(service.requests.last().headers.value("Authorization"), "Bearer the leaver's");
    EXPECT_FALSE(api.hasAuthToken());
}

TEST_F(APIClientTest, WhatReplacesAListIsNotRepeatedForAnAccountThatMayBeAnother)
{
    // The refusal does lead to a refresh, and "new" is stored, but the call itself still ends with
    // 401. The last request is the refresh, which shows that the settings weren't sent again.
    EXPECT_EQ(errorOf(api::saveBypassSettings({}))->httpStatusCode, 401);
    EXPECT_EQ(api.getAuthToken(), "new");
    EXPECT_TRUE(isTokenInQuestion());
    EXPECT_EQ(service.requests.last().url, "/api/mobile/auth/refresh");
}

TEST_F(APIClientTest, ATokenThatCameDuringARefreshServesThoseWhoWaited)
{
    onRefresh = {.status = 500, .delay = 2s};
    const auto waiting = start(api::fetchUserDevices());
    waitUntil([&] { return refreshes == 1; });
    // Another token is stored while the refresh is still to fail with 500. The waiting call then
    // finds a token other than the refused one, and is repeated with it instead of failing.
    SharedAuthKeychain::renewToken("new");
    world.advance(2s);
    EXPECT_EQ(errorOf(waiting), std::nullopt);
}

TEST_F(APIClientTest, ADamagedTokenIsNeitherTakenNorSent)
{
    goodToken = "";
    EXPECT_EQ(call(), 401);
    // The token in the refresh reply isn't accepted, so the stored one stays as it was.
    EXPECT_EQ(api.getAuthToken(), "old");

    // A line break can't stand in a header value. The service now answers any call without the
    // good bearer with "t", so the login goes through with no refusal at all.
    api.saveAuthToken("two\nlines");
    onOldToken = {.body = R"({"token": "t"})"};
    EXPECT_EQ(await(api::login("a@example.com", "right")).token, "t");
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, AnEndedTokenKeepsNobodyFromSigningIn)
{
    onSuccess.body = R"({"token": "t"})";
    // The login is first sent with "old", refused, and repeated after a refresh. That is the one
    // refresh counted here.
    EXPECT_EQ(await(api::login("a@example.com", "right")).token, "t");
    EXPECT_EQ(refreshes, 1);

    // One that can't be refreshed is left out.
    service.answer = [this](const Request &request) {
        if (request.url == "/api/mobile/auth/refresh")
            return onRefresh;
        return request.headers.value("Authorization").isNull() ? onSuccess : onOldToken;
    };
    for (const auto &answer : {TestAnswer{.status = 401}, {.status = 503}, {.silent = true}}) {
        onRefresh = answer;
        // Saving the token anew lets each round try a refresh, whatever became of the one before.
        api.saveAuthToken("old");
        const auto login = start(api::login("a@example.com", "right"));
        // The refresh must have been sent before the clock moves, or its time limit would begin
        // only after the 5 seconds had been spent.
        waitUntil([&] { return login.isDone() || service.requests.last().url.endsWith("refresh"); });
        if (answer.silent)
            world.advance(5s);
        EXPECT_EQ(await(login).token, "t") << answer.status;
    }
    settle();
    // Even the refresh refused with 401 ends no session here, because the login goes on without
    // the token.
    EXPECT_EQ(expiries, 0);
}

TEST_F(APIClientTest, AnEndedTokenThatNamesTheAccountToKeepIsNeverLeftOut)
{
    // This mark makes even a plain login depend on the token. In the test before, the same login
    // was sent without one.
    AuthIdentityCache::markDeviceOnly();
    const QList<std::function<std::optional<APIError>()>> attempts{
        [] { return errorOf(api::linkWithGoogle("token")); },
        [] { return errorOf(api::mergeWithEmail("a@example.com", "right", true)); },
        [] { return errorOf(api::verifyEmailCode("a@example.com", "1", "device", EmailCodeIntent::merge)); },
        [] { return errorOf(api::login("a@example.com", "right")); },
        [] { return errorOf(api::authWithGoogle("token", {.attachBearer = true})); },
    };
    for (const auto &attempt : attempts) {
        api.saveAuthToken("old");
        onRefresh.status = 503;
        // With the refresh at 503 the attempt must stop as unreachable. Sent without its bearer,
        // it could no longer say which account to keep.
        const auto outOfReach = attempt();
        EXPECT_TRUE(outOfReach && outOfReach->isServerUnreachable());

        // The second attempt comes before the session has been taken away.
        api.saveAuthToken("old");
        onRefresh.status = 401;
        for (int told = 1; told <= 2; ++told) {
            // An attempt that succeeds is turned into InvalidURL, which can't equal the expected
            // kind, so a missing error fails the test too.
            EXPECT_EQ(attempt().value_or(APIError(APIError::InvalidURL)).kind, APIError::SessionGoneDuringCodeEntry);
            settle();
            // The counter is read and set back in one step, so each of the two attempts has to
            // bring an expiry of its own.
            EXPECT_EQ(std::exchange(expiries, 0), 1);
        }
    }
    for (const auto &request : std::as_const(service.requests))
        EXPECT_FALSE(request.headers.value("Authorization").isNull()) << request.url.toStdString();

    // It has ended while the request was on its way.
    onOldToken.delay = 2s;
    const auto merge = start(api::mergeWithEmail("a@example.com", "right", true));
    const auto count = service.requests.size();
    waitUntil([&] { return service.requests.size() > count; });
    api.clearAuthToken();
    world.advance(2s);
    EXPECT_EQ(errorOf(merge)->kind, APIError::SessionGoneDuringCodeEntry);
}

TEST_F(APIClientTest, WrongCredentialsEndNoSession)
{
    onOldToken.body = R"({"error":"Wrong"})";
    // Both tokens now get the same 401, so the refusal is about the credentials and no renewal can
    // help.
    onSuccess = onOldToken;
    EXPECT_EQ(errorOf(api::login("a@example.com", "wrong"))->message, "Wrong");
    // Three requests: the login with "old", the refresh, and the login with "new". The second
    // refusal is passed on with the service's message.
    EXPECT_EQ(service.requests.size(), 3);
    EXPECT_EQ(errorOf(api::linkWithGoogle("wrong"))->message, "Wrong");
    EXPECT_EQ(errorOf(api::linkWithApple("wrong", {}))->message, "Wrong");
    settle();
    EXPECT_EQ(refreshes, 1);
    // The token was fresh when it was refused, which would end the session after an ordinary call.
    // Calls that carry credentials are exempt.
    EXPECT_EQ(expiries, 0);
}

TEST_F(ServiceTest, WhoAsksStaysAmongTheServicesHosts)
{
    Program::shared().settings["APIFallbackHosts"] = "second.example";
    api.saveAuthToken("token");
    QString target = "second.example";
    TestAnswer end{.body = R"({"id": 5})"};
    // The answer holds references to target and end, so changing those variables below changes
    // what the service does.
    service.answer = [&](const Request &request) {
        TestAnswer redirect{.status = 307};
        redirect.headers.set("Location", service.url("/end", target));
        return request.url == "/end" ? end : redirect;
    };
    await(api::updateProfile({.name = "Anna"}));
    // The second host is in the list of fallbacks, so the bearer and the body follow the redirect
    // to it.
    EXPECT_EQ(service.requests.last().headers.value("Authorization"), "Bearer token");
    EXPECT_EQ(service.requests.last().body, R"({"name":"Anna"})");

    target = "stranger.example";
    end.headers.set("X-New-Token", "the stranger's");
    await(api::updateProfile({.name = "Anna"}));
    EXPECT_TRUE(service.requests.last().headers.value("Authorization").isNull());
    EXPECT_EQ(service.requests.last().body.value_or(""), "");
    // A stranger's reply can't replace the token, just as the bearer wasn't sent to it.
    EXPECT_EQ(api.getAuthToken(), "token");
    end.status = 401;
    // A 401 from a stranger says nothing about the token, so it becomes a plain server error and
    // no refresh follows. The six requests are three calls with one redirect each.
    EXPECT_EQ(errorOf(api::fetchProfile())->kind, APIError::ServerError);
    EXPECT_EQ(service.requests.size(), 6);
}

TEST_F(APIClientTest, ASlowRefreshGoesOnWithoutThoseWhoWaited)
{
    onRefresh.delay = 20s;
    const auto first = start(api::fetchUserDevices());
    waitUntil([&] { return refreshes == 1; });
    // The second call joins the refresh when 10 of its 20 seconds have passed.
    world.advance(10s);
    const auto second = beginCall();
    world.advance(2s);
    // After 12 seconds the first caller has given up with its 401. The refresh itself isn't
    // cancelled: at 20 s it serves the second caller, who has waited 10.
    EXPECT_EQ(errorOf(first)->httpStatusCode, 401);
    world.advance(8s);
    EXPECT_EQ(errorOf(second), std::nullopt);
    EXPECT_EQ(refreshes, 1);
}

TEST_F(APIClientTest, ARefreshThatIsRefusedLateEndsTheSessionToo)
{
    onRefresh = {.status = 401, .delay = 20s};
    const auto waits = start(api::fetchUserDevices());
    waitUntil([&] { return refreshes == 1; });
    world.advance(12s);
    EXPECT_EQ(errorOf(waits)->httpStatusCode, 401);
    // The caller has stopped waiting, but nobody has refused the refresh yet, so the session still
    // stands. It ends when the answer comes at 20 s.
    EXPECT_EQ(expiries, 0);
    world.advance(8s);
    EXPECT_TRUE(waitUntil([&] { return expiries == 1; }));

    // The refresh that a caller asks for itself has the same answer, and no other follows.
    onRefresh.delay = 0s;
    api.saveAuthToken("old");
    EXPECT_EQ(errorOf(api::refreshToken())->httpStatusCode, 401);
    EXPECT_EQ(refreshes, 2);
}

TEST_F(APIClientTest, LimitedModesEndNoSession)
{
    api.setHostLimitedMode(true);
    EXPECT_EQ(call(), 401);
    api.setHostLimitedMode(false);
    // Nothing but the direct address leads to the service now.
    world.network.names.clear();
    api.setLimitedDirectIP("127.0.0.1");
    EXPECT_EQ(call(), 401);
    EXPECT_EQ(service.requests.size(), 2);
    // In either limited mode a 401 is only passed on: two calls, two requests, no refresh and no
    // expiry.
    EXPECT_EQ(refreshes + expiries, 0);

    api.setLimitedDirectIP(std::nullopt);
    // Without the direct address the same call finds no host. That proves the call before really
    // went by the address.
    EXPECT_EQ(errorOf(api::fetchUserDevices())->underlyingURLError()->code, URLError::CannotFindHost);
}

TEST_F(APIClientTest, TellsTheServiceWhoAsks)
{
    // The accepted token is stored from the start, so the request looked at is the call itself and
    // no refresh comes between.
    api.saveAuthToken("new");
    Defaults::standard().set("cachedPublicIP_v3", "8.8.8.8");
    Program::shared().version = "4.2";
    EXPECT_EQ(call(), 200);
    const auto headers = service.requests.last().headers;
    const QMap<QString, QString> expected = {
        {"Content-Type", "application/json"},
        {"User-Agent", "TAVIONE-macOS/1.0"},
        {"X-App-Version", "4.2"},
        {"X-Client-Language", "en"},
        {"X-TAVI-Source", "app"},
        {"X-Device-Id", SharedAuthKeychain::getOrCreateDeviceId()},
        {"Authorization", "Bearer new"},
        {"X-Client-Public-IP", "8.8.8.8"},
    };
    for (auto header = expected.begin(); header != expected.end(); ++header)
        EXPECT_EQ(headers.value(header.key()), header.value());

    for (const auto &[stored, sent] : {std::pair("192.168.1.10", ""), {"2a00::1", "2a00::1"}, {"host.example", ""}}) {
        Defaults::standard().set("cachedPublicIP_v3", stored);
        call();
        EXPECT_EQ(service.requests.last().headers.value("X-Client-Public-IP"), sent);
    }
}

TEST_F(APIClientTest, NamesTheReasonOfAFailedReply)
{
    struct Case {
        int status;
        QByteArray body;
        APIError::Kind kind;
    };
    const QList<Case> cases = {
        {500, "<html>", APIError::HttpError},
        {404, "{}", APIError::ServerError},
        {403, R"({"code":"ACCOUNT_FROZEN"})", APIError::AccountNotAllowed},
        {403, R"({"code":"account_frozen"})", APIError::ServerError},
        {400, R"({"code":"code_invalid","attemptsLeft":2})", APIError::EmailCodeInvalid},
        {409, R"({"code":"EMAIL_TAKEN"})", APIError::EmailBelongsToAnotherAccount},
        {403, R"({"reason":"DEVICE_LIMIT","limit":3})", APIError::DeviceLimitReached},
        {400, R"({"reason":"device_limit"})", APIError::ServerError},
        {200, "{}", APIError::DecodingError},
    };
    // The stored token is accepted, so each case's reply reaches the client without a refresh
    // before it.
    goodToken = "old";
    for (const auto &[status, body, kind] : cases) {
        onSuccess = {.status = status, .body = body};
        // A body that isn't JSON leaves just the HTTP status, and readable JSON gives a server
        // error unless its code or reason is known. Case matters: "ACCOUNT_FROZEN" is recognised
        // and "account_frozen" isn't. A 200 without the expected fields is a decoding error.
        const auto error = errorOf(api::fetchUserDevices());
        ASSERT_TRUE(error) << body.constData();
        EXPECT_EQ(error->kind, kind) << body.constData();
        EXPECT_EQ(error->attemptsLeft.value_or(0), kind == APIError::EmailCodeInvalid ? 2 : 0);
    }
}

TEST_F(APIClientTest, TakesWhatComesAlongWithAReply)
{
    QString uri;
    const auto seen = observe<PersonalConfigReceived>([&](const auto &config) { uri = config.uri; });
    service.answer = [&](const Request &) {
        TestAnswer answer{.body = R"({"token":"t","vpnConfig":{"trustZuriruUri":"trusttunnel://x"},"api_hosts":)"
                              + signer.envelope({{"purpose", "tavi-api-hosts"},
                                                 {"v", 7},
                                                 {"expires", 2'000'000'000},
                                                 {"hosts", QJsonArray{QJsonObject{{"host", "new.example"}}}}})
                              + "}"};
        // The reply holds two tokens. The caller gets "t" from the body, while "rotated" from the
        // header is the one that stays stored.
        answer.headers.set("X-New-Token", "rotated");
        return answer;
    };
    EXPECT_EQ(await(api::refreshToken()).token, "t");
    settle();
    EXPECT_EQ(uri, "trusttunnel://x");
    EXPECT_EQ(api.getAuthToken(), "rotated");
    ASSERT_TRUE(SignedAPIHosts::shared().current());
    EXPECT_EQ(SignedAPIHosts::shared().current()->v, 7);
}
