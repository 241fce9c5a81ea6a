/*
 * Maps the sign-in requests and replies to JSON and passes a received tunnel configuration on to
 * the program. Requests that describe the device write the fields of their base first and add
 * their own to the same object.
 */
#include "TAVICore/account/SignIn.h"

#include "Platform/json/Json.h"
#include "TAVICore/account/AccountMessages.h"

JSON_FIELDS(AppleFullName, givenName, familyName)
JSON_FIELDS(LoginRequest, email, password)
JSON_FIELDS(RegisterRequest, email, password, name)
JSON_FIELDS(ForgotPasswordRequest, email)
JSON_FIELDS(EmailCodeRequestResponse, success, accountExists, hasPassword, codeTtlSec, resendAfterSec, attemptsAllowed)
JSON_FIELDS(AuthVpnConfig, trustZuriruUri)
JSON_FIELDS(AuthResponse, success, token, user, isNewUser, accountSwitched, survivorUserId, previousUserId, vpnConfig)
JSON_FIELDS(LinkAccountResponse, success, linked, alreadyLinked, user)
JSON_FIELDS(AuthByConfigTokenRequest, configToken)
JSON_FIELDS(AuthByConfigTokenResponse, success, token, user, configs, vpnConfig)
JSON_FIELDS(ConfigTokenUser, id, email, name, registrationType, isDeviceAccount)
JSON_FIELDS(AuthDeeplinkRequest, source, to)
JSON_FIELDS(AuthDeeplinkResponse, success, url, expiresAt)

void announceConfig(const std::optional<AuthVpnConfig> &config)
{
    // A missing configuration and one without a URI both become an empty string, so the single
    // test below covers them and nothing is posted.
    const auto uri = config ? config->trustZuriruUri.value_or("") : QString();
    if (!uri.isEmpty())
        ::post(PersonalConfigReceived{uri});
}

const QStringList &textsOf(EmailCodeIntent)
{
    // The order has to follow the enumerators: create is 0, merge is 1. verifyEmailCode() sends
    // this text as the intent.
    static const QStringList texts{"create", "merge"};
    return texts;
}

void GoogleAuthRequest::fields(JsonFields &json)
{
    DeviceRegistrationInfo::fields(json);
    json(NAMED(idToken, confirmMerge));
}

void AppleAuthRequest::fields(JsonFields &json)
{
    DeviceRegistrationInfo::fields(json);
    json(NAMED(identityToken, fullName, email, authorizationCode, confirmMerge));
}

void DeviceAuthRequest::fields(JsonFields &json)
{
    DeviceRegistrationInfo::fields(json);
    json(NAMED(deviceName, existingUserId, attributionToken));
}

void ConfigInfo::fields(JsonFields &json)
{
    json(NAMED(id, createdAt));
    // Written out because the key differs from the member's name.
    json("protocol", protocolType);
}
