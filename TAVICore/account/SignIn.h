#pragma once

#include "TAVICore/account/Devices.h"
#include "TAVICore/account/UserProfile.h"

// What the ways to sign in send and get.

struct GoogleAuthRequest : DeviceRegistrationInfo {
    QString idToken;
    /// The person's answer when two accounts would become one; absent when nobody asked.
    std::optional<bool> confirmMerge;

    void fields(JsonFields &json);
};

struct AppleFullName {
    std::optional<QString> givenName;
    std::optional<QString> familyName;

    void fields(JsonFields &json);
};

struct AppleAuthRequest : DeviceRegistrationInfo {
    QString identityToken;
    std::optional<AppleFullName> fullName;
    std::optional<QString> email;
    std::optional<QString> authorizationCode;
    std::optional<bool> confirmMerge;

    void fields(JsonFields &json);
};

/// The silent sign-in of a device as itself.
struct DeviceAuthRequest : DeviceRegistrationInfo {
    QString deviceName;
    /// The account that was last signed in here.
    std::optional<qint64> existingUserId;
    std::optional<QString> attributionToken;

    void fields(JsonFields &json);
};

struct LoginRequest {
    QString email;
    QString password;

    void fields(JsonFields &json);
};

struct RegisterRequest {
    QString email;
    QString password;
    std::optional<QString> name;

    void fields(JsonFields &json);
};

struct ForgotPasswordRequest {
    QString email;

    void fields(JsonFields &json);
};

/// What an e-mail code is for: to sign in, to an account that may be new, or to join that account.
enum class EmailCodeIntent { create, merge };
const QStringList &textsOf(EmailCodeIntent);

struct EmailCodeRequestResponse {
    std::optional<bool> success;
    std::optional<bool> accountExists;
    std::optional<bool> hasPassword;
    /// In seconds.
    std::optional<qint64> codeTtlSec;
    std::optional<qint64> resendAfterSec;
    std::optional<qint64> attemptsAllowed;

    void fields(JsonFields &json);
};

/// The person's own tunnel configuration, which some replies bring along.
struct AuthVpnConfig {
    std::optional<QString> trustZuriruUri;

    void fields(JsonFields &json);
};

/// Tells the program of the configuration, if there is one.
void announceConfig(const std::optional<AuthVpnConfig> &config);

/// What every sign-in ends in.
struct AuthResponse {
    std::optional<bool> success;
    QString token;
    std::optional<APIUserProfile> user;
    std::optional<bool> isNewUser;
    /// The device held another account before, previousUserId.
    std::optional<bool> accountSwitched;
    /// The account that remains after two became one.
    std::optional<qint64> survivorUserId;
    std::optional<qint64> previousUserId;
    std::optional<AuthVpnConfig> vpnConfig;

    void fields(JsonFields &json);
};

/// The reply when a further identity is linked to the account.
struct LinkAccountResponse {
    std::optional<bool> success;
    std::optional<bool> linked;
    std::optional<bool> alreadyLinked;
    std::optional<APIUserProfile> user;

    void fields(JsonFields &json);
};

// The sign-in with a configuration token.

struct AuthByConfigTokenRequest {
    QString configToken;

    void fields(JsonFields &json);
};

struct ConfigTokenUser {
    qint64 id = 0;
    std::optional<QString> email;
    std::optional<QString> name;
    std::optional<QString> registrationType;
    std::optional<bool> isDeviceAccount;

    void fields(JsonFields &json);
};

struct ConfigInfo {
    qint64 id = 0;
    std::optional<QString> protocolType;
    std::optional<QDateTime> createdAt;

    void fields(JsonFields &json);
};

struct AuthByConfigTokenResponse {
    bool success = false;
    std::optional<QString> token;
    std::optional<ConfigTokenUser> user;
    std::optional<QList<ConfigInfo>> configs;
    std::optional<AuthVpnConfig> vpnConfig;

    void fields(JsonFields &json);
};

// A link that opens the account's pages on the web already signed in.

struct AuthDeeplinkRequest {
    /// Where in the application the link is asked for.
    QString source;
    std::optional<QString> to;

    void fields(JsonFields &json);
};

struct AuthDeeplinkResponse {
    bool success = false;
    std::optional<QString> url;
    std::optional<QString> expiresAt;

    void fields(JsonFields &json);
};
