/*
 * Carries out the ways to sign in, register, link and merge accounts, each as one request whose
 * reply goes back to the caller. Requests that present credentials set signsIn, so that exchange()
 * reports a refusal with the service's own reason. Google and Apple share signInWith(), which can
 * fall back to a request without the token. Device sign-in has conditions to meet before anything
 * is sent.
 */
#include "Platform/process/Program.h"
#include "TAVICore/account/AccountMerge.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AcquisitionAttribution.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto platform = "macos";
/// A refusal answers what the person entered, and says nothing of the token.
static const APIOptions credentials{.signsIn = true};

// The device id is created on first use, so calling this can have a lasting effect and isn't just
// a reading of values.
static DeviceRegistrationInfo thisDevice()
{
    const auto &program = Program::shared();
    return {.platform = platform,
            .appId = program.identifier,
            .appVersion = program.version,
            .deviceModel = program.machineModel,
            .osVersion = program.osVersion,
            .deviceId = SharedAuthKeychain::getOrCreateDeviceId()};
}

// Tries with the present token if attachBearer is set, and once more without it when the service
// reports a conflict and the options allow that. The body is a copy, so the merge flag can be set
// on it and both attempts send the same content.
template <class Body> Task<AuthResponse> APIClient::signInWith(QString path, Body body, IdentitySignIn options)
{
    body.confirmMerge = options.confirmMerge;
    try {
        co_return co_await post<AuthResponse>(path, body, {.requiresAuth = options.attachBearer, .signsIn = true});
    } catch (const APIError &error) {
        // Without attachBearer the second attempt would equal the first, so the error goes
        // straight to the caller, as does any that isn't a conflict.
        if (!options.attachBearer || !options.retryStandaloneOnConflict || !error.isConflict())
            throw;
    }
    // Stands after the handler because C++ allows no co_await inside a catch block.
    co_return co_await post<AuthResponse>(path, body, {.requiresAuth = false, .signsIn = true});
}

Task<AuthResponse> APIClient::authWithGoogle(QString idToken, IdentitySignIn options)
{
    // The fields are filled by position, the device first; a change of their order in the record
    // must be followed here and in authWithApple().
    return signInWith("/auth/google", GoogleAuthRequest{thisDevice(), idToken}, options);
}

Task<AuthResponse> APIClient::authWithApple(QString identityToken, std::optional<AppleFullName> fullName,
                                            std::optional<QString> email, std::optional<QString> authorizationCode,
                                            IdentitySignIn options)
{
    return signInWith("/auth/apple", AppleAuthRequest{thisDevice(), identityToken, fullName, email, authorizationCode},
                      options);
}

// The parameter platform hides the constant of the same name in this function.
Task<AuthResponse> APIClient::authWithDevice(QString deviceId, QString deviceName, QString platform)
{
    if (BrandInfo::isPartnerAuth()) {
        AppLogger::auth.warning("TAVI-PARTNER: /auth/device refused in partner mode");
        throw APIError::httpError(403);
    }
    // Looks at the stored id, not at the argument. While it is provisional no request goes out, so
    // no account gets tied to an id that may not last.
    if (SharedAuthKeychain::isDeviceIdProvisional()) {
        AppLogger::auth.error(
            "authWithDevice refused — deviceId is provisional (keychain locked); waiting for first unlock");
        throw APIError(APIError::DeviceIdUnavailable);
    }
    DeviceAuthRequest body{thisDevice(), deviceName};
    // thisDevice() has filled in both fields already; the caller's values take precedence.
    body.deviceId = deviceId;
    body.platform = platform;
    const auto user = KeychainHelper::shared().getUserInfo();
    // The id of the stored user comes first, and the shared keychain's best guess serves when
    // there is none.
    body.existingUserId = user ? user->id : SharedAuthKeychain::bestUserId();
    body.attributionToken = AcquisitionAttribution::rawTokenForRegistration();
    co_return co_await post<AuthResponse>("/auth/device", body, credentials);
}

Task<AuthResponse> APIClient::exchangeB2BToken(QString loginToken, QString deviceId)
{
    const QJsonObject body{{"login_token", loginToken},
                           {"device_id", deviceId},
                           {"platform", "ios"},
                           {"app_version", Program::shared().version}};
    // A first sign-in has no need of a token, and without requiresAuth a 401 is thrown at once
    // instead of leading to a refresh.
    return post<AuthResponse>("/auth/b2b-token", body, {.requiresAuth = false});
}

Task<AuthResponse> APIClient::refreshToken()
{
    // A 401 isn't recovered from, as exchange() recognises the path. The token in the reply's body
    // isn't stored here, unlike in doRefresh(); that is left to the caller.
    return post<AuthResponse>("/auth/refresh", EmptyRequest(), credentials);
}

Task<SimpleResponse> APIClient::forgotPassword(QString email)
{
    return post<SimpleResponse>("/auth/forgot-password", ForgotPasswordRequest{email});
}

Task<EmailCodeRequestResponse> APIClient::requestEmailCode(QString email, QString deviceId)
{
    const QJsonObject body{{"email", email}, {"platform", platform}, {"deviceId", deviceId}};
    return post<EmailCodeRequestResponse>("/auth/request-code", body);
}

Task<AuthResponse> APIClient::verifyEmailCode(QString email, QString code, QString deviceId, EmailCodeIntent intent)
{
    const QJsonObject body{
        {"email", email}, {"code", code}, {"deviceId", deviceId}, {"platform", platform}, {"intent", textOf(intent)}};
    // Because of signsIn, a 401 with the code CODE_INVALID arrives as EmailCodeInvalid and not as
    // a bare 401.
    return post<AuthResponse>("/auth/verify-code", body, credentials);
}

Task<bool> APIClient::deviceHadAccount(QString deviceId)
{
    const auto reply = co_await get<QJsonObject>("/auth/device-status?deviceId=" + encoded(deviceId));
    // A reply that lacks the field, or has something other than a boolean in it, counts as false.
    co_return reply["hadAccount"].toBool();
}

Task<AuthResponse> APIClient::login(QString email, QString password)
{
    return post<AuthResponse>("/auth/login", LoginRequest{email, password}, credentials);
}

Task<AuthResponse> APIClient::mergeWithEmail(QString email, QString password, bool confirmMerge)
{
    // The address is trimmed and put in lower case here, while login() sends it as given to the
    // same path.
    QJsonObject body{{"email", email.toLower().trimmed()}, {"password", password}};
    // The key is left out when there is no confirmation, rather than sent as false.
    if (confirmMerge)
        body["confirmMerge"] = true;
    return post<AuthResponse>("/auth/login", body, credentials);
}

Task<AuthResponse> APIClient::registerAccount(QString email, QString password, std::optional<QString> name)
{
    return post<AuthResponse>("/auth/register", RegisterRequest{email, password, name}, credentials);
}

Task<LinkAccountResponse> APIClient::linkWithApple(QString identityToken, std::optional<QString> email)
{
    const QJsonObject body{{"identityToken", identityToken}, {"email", toJson(email)}};
    return post<LinkAccountResponse>("/auth/link-apple", body);
}

Task<LinkAccountResponse> APIClient::linkWithGoogle(QString idToken)
{
    return post<LinkAccountResponse>("/auth/link-google", QJsonObject{{"idToken", idToken}});
}

Task<AuthByConfigTokenResponse> APIClient::authByConfigToken(QString configToken)
{
    return post<AuthByConfigTokenResponse>("/auth/by-config-token", AuthByConfigTokenRequest{configToken}, credentials);
}

Task<QRGenerateResponse> APIClient::generateMergeQR()
{
    return post<QRGenerateResponse>("/auth/qr/generate", EmptyRequest());
}

Task<QRAuthorizeResponse> APIClient::previewMergeQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    // The third field, true, is what sets the preview apart from the authorizing calls below,
    // which use the same path and leave it at its default.
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{token, shortCode, true});
}

Task<QRAuthorizeResponse> APIClient::authorizeMergeQR(QString token)
{
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{.token = token});
}

Task<QRAuthorizeResponse> APIClient::authorizeMergeShortCode(QString shortCode)
{
    return post<QRAuthorizeResponse>("/auth/qr/authorize", QRAuthorizeRequest{.shortCode = shortCode});
}

Task<AuthResponse> APIClient::loginWithQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    return post<AuthResponse>("/auth/qr/login", QRAuthorizeRequest{token, shortCode}, credentials);
}

Task<> APIClient::cancelMergeQR(std::optional<QString> token, std::optional<QString> shortCode)
{
    // A failed cancellation only leaves a line in the debug log, so the caller can't tell it from
    // a successful one. Exceptions other than APIError still get out.
    try {
        co_await post<SimpleResponse>("/auth/qr/cancel", QRAuthorizeRequest{token, shortCode});
    } catch (const APIError &error) {
        AppLogger::api.debug("cancelMergeQR failed (non-fatal): %s", error.what());
    }
}

Task<AffiliateAttributeResponse> APIClient::attributeAffiliate(QString code)
{
    return post<AffiliateAttributeResponse>("/affiliate/attribute", AffiliateAttributeRequest{code});
}
