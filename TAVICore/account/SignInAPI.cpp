/*
 * Sends the requests by which a person or device signs in, links an identity or renews the token,
 * and returns the replies. The ways differ chiefly in their APIOptions, which say whether the
 * present account is to be kept. Google and Apple share signInWith() with its second attempt after
 * a conflict, while the others post directly. Replies that bring a tunnel configuration but don't
 * go to completeSignIn() pass through announcing().
 */
#include "TAVICore/account/SignInAPI.h"

#include "Platform/process/Program.h"
#include "TAVICore/account/AccountMerge.h"
#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AcquisitionAttribution.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto platform = "macos";

static APIOptions keepingAccount()
{
    return {.signsIn = true, .keepsAccount = true};
}

/// Of a guest only the token tells which account is to become that of the identity.
static APIOptions withIdentity()
{
    // For a guest, known by device only, keepsAccount is true; with any other knowledge it is
    // false.
    return {.signsIn = true,
            .keepsAccount = AuthIdentityCache::knowledge() == AuthIdentityCache::IdentityKnowledge::deviceOnly};
}

// The default marks the request as a sign-in. Options given by a caller replace it whole, so they
// have to set signsIn again where it is wanted.
template <class Body> static Task<AuthResponse> signIn(QString path, Body body, APIOptions options = {.signsIn = true})
{
    return api::post<AuthResponse>(path, body, options);
}

/// Passes on the tunnel configuration of a reply that doesn't go to completeSignIn().
template <class Reply> static Task<Reply> announcing(Task<Reply> request)
{
    // Noted before the wait, to tell afterwards whether the account is still the same. Reply can
    // be any type with a vpnConfig, as the refresh and the configuration token use different ones.
    const AccountEpoch asked;
    const auto reply = co_await request;
    // After a change of account only the announcement is dropped; the caller still gets the reply.
    if (asked.isCurrent())
        announceConfig(reply.vpnConfig);
    co_return reply;
}

// Describes this installation from the program's data and the shared device ID. The language stays
// unset, so a caller that wants it sent has to add it.
DeviceRegistrationInfo api::thisDevice()
{
    const auto &program = Program::shared();
    return {.platform = platform,
            .appId = program.identifier,
            .appVersion = program.version,
            .deviceModel = program.machineModel,
            .osVersion = program.osVersion,
            .deviceId = SharedAuthKeychain::getOrCreateDeviceId()};
}

// Signs in with an identity, and on a conflict tries once more without the bearer if the options
// allow it. Body must have a confirmMerge member.
template <class Body> static Task<AuthResponse> signInWith(QString path, Body body, IdentitySignIn options)
{
    body.confirmMerge = options.confirmMerge;
    auto request = options.confirmMerge ? keepingAccount() : withIdentity();
    request.requiresAuth = options.attachBearer;
    try {
        // Awaited here and not just returned, since otherwise the error would surface outside the
        // try. Path and body are copied, not moved, because the second attempt needs them again.
        co_return co_await signIn(path, body, request);
    } catch (const APIError &error) {
        // Three things must hold for a second attempt: the bearer was attached, the caller allows
        // the retry and the error is a conflict. Otherwise the error goes on to the caller.
        if (!options.attachBearer || !options.retryStandaloneOnConflict || !error.isConflict())
            throw;
    }
    // Stands after the handler because C++ permits no co_await inside one. Without the bearer
    // there is no account to keep, so keepsAccount isn't set; an error from this attempt is final.
    co_return co_await signIn(path, body, {.requiresAuth = false, .signsIn = true});
}

Task<AuthResponse> api::authWithGoogle(QString idToken, IdentitySignIn options)
{
    return signInWith("/auth/google", GoogleAuthRequest{thisDevice(), idToken}, options);
}

Task<AuthResponse> api::authWithApple(QString identityToken, std::optional<AppleFullName> fullName,
                                      std::optional<QString> email, std::optional<QString> authorizationCode,
                                      IdentitySignIn options)
{
    return signInWith("/auth/apple", AppleAuthRequest{thisDevice(), identityToken, fullName, email, authorizationCode},
                      options);
}

Task<AuthResponse> api::authWithDevice(QString deviceId, QString deviceName, QString platform)
{
    // Refused before anything is sent, with the same kind of error as an HTTP 403, so callers need
    // no separate case.
    if (BrandInfo::isPartnerAuth()) {
        AppLogger::auth.warning("TAVI-PARTNER: /auth/device refused in partner mode");
        throw APIError::httpError(403);
    }
    // A provisional ID would tie the sign-in to an identity that may not last; callers get an
    // error of its own kind and can try again later.
    if (SharedAuthKeychain::isDeviceIdProvisional()) {
        AppLogger::auth.error(
            "authWithDevice refused — deviceId is provisional (keychain locked); waiting for first unlock");
        throw APIError(APIError::DeviceIdUnavailable);
    }
    DeviceAuthRequest body{thisDevice(), deviceName};
    // The caller's values replace those from thisDevice(). The parameter platform hides the
    // constant of that name in this function.
    body.deviceId = deviceId;
    body.platform = platform;
    const auto user = KeychainHelper::shared().getUserInfo();
    // The stored user comes first; bestUserId() is asked only when the keychain holds none.
    body.existingUserId = user ? user->id : SharedAuthKeychain::bestUserId();
    body.attributionToken = AcquisitionAttribution::rawTokenForRegistration();
    co_return co_await signIn("/auth/device", body);
}

Task<AuthResponse> api::exchangeB2BToken(QString loginToken, QString deviceId)
{
    const QJsonObject body{{"login_token", loginToken},
                           {"device_id", deviceId},
                           {"platform", "ios"},
                           {"app_version", Program::shared().version}};
    return signIn("/auth/b2b-token", body, {.requiresAuth = false});
}

Task<AuthResponse> api::refreshToken()
{
    // The empty options replace the default of signIn(), so a refresh isn't marked as a new
    // sign-in.
    return announcing(signIn("/auth/refresh", EmptyRequest(), {}));
}

Task<SimpleResponse> api::forgotPassword(QString email)
{
    return post<SimpleResponse>("/auth/forgot-password", ForgotPasswordRequest{email}, {.signsIn = true});
}

Task<EmailCodeRequestResponse> api::requestEmailCode(QString email, QString deviceId)
{
    const QJsonObject body{{"email", email}, {"platform", platform}, {"deviceId", deviceId}};
    return post<EmailCodeRequestResponse>("/auth/request-code", body, {.signsIn = true});
}

Task<AuthResponse> api::verifyEmailCode(QString email, QString code, QString deviceId, EmailCodeIntent intent)
{
    const QJsonObject body{
        {"email", email}, {"code", code}, {"deviceId", deviceId}, {"platform", platform}, {"intent", textOf(intent)}};
    // A merge keeps the present account whatever is known of it. With create, withIdentity()
    // decides, and so keeps only a guest's.
    return signIn("/auth/verify-code", body, intent == EmailCodeIntent::merge ? keepingAccount() : withIdentity());
}

Task<bool> api::deviceHadAccount(QString deviceId)
{
    // A reply in which hadAccount is missing or isn't a Boolean counts as false.
    const auto reply = co_await get<QJsonObject>("/auth/device-status?deviceId=" + encoded(deviceId));
    co_return reply["hadAccount"].toBool();
}

Task<AuthResponse> api::login(QString email, QString password)
{
    return signIn("/auth/login", LoginRequest{email, password}, withIdentity());
}

Task<AuthResponse> api::mergeWithEmail(QString email, QString password, bool confirmMerge)
{
    // Case and outer blanks are evened out: " Ann@Mail " is sent as "ann@mail".
    QJsonObject body{{"email", email.toLower().trimmed()}, {"password", password}};
    // Left out when not confirmed, so the service sees no answer instead of a false one.
    if (confirmMerge)
        body["confirmMerge"] = true;
    return signIn("/auth/login", body, keepingAccount());
}

Task<AuthResponse> api::registerAccount(QString email, QString password, std::optional<QString> name)
{
    return signIn("/auth/register", RegisterRequest{email, password, name}, withIdentity());
}

Task<LinkAccountResponse> api::linkWithApple(QString identityToken, std::optional<QString> email)
{
    const QJsonObject body{{"identityToken", identityToken}, {"email", toJson(email)}};
    return post<LinkAccountResponse>("/auth/link-apple", body, keepingAccount());
}

Task<LinkAccountResponse> api::linkWithGoogle(QString idToken)
{
    // Linking adds an identity to the account in use, so the account is kept without asking
    // AuthIdentityCache.
    return post<LinkAccountResponse>("/auth/link-google", QJsonObject{{"idToken", idToken}}, keepingAccount());
}

Task<AuthByConfigTokenResponse> api::authByConfigToken(QString configToken)
{
    // Posts directly because the reply isn't an AuthResponse, and therefore has to set signsIn
    // itself.
    return announcing(post<AuthByConfigTokenResponse>("/auth/by-config-token", AuthByConfigTokenRequest{configToken},
                                                      {.signsIn = true}));
}

Task<AuthResponse> api::loginWithQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    // Keeps the account in every case, unlike login(), where that depends on what is known of the
    // identity.
    return signIn("/auth/qr/login", QRAuthorizeRequest{token, shortCode}, keepingAccount());
}
