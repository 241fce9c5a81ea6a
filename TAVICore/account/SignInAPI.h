#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/SignIn.h"
#include "TAVICore/api/Replies.h"

/// How an identity of another service signs in here.
struct IdentitySignIn {
    /// Tells the service which account the device holds, so that the identity can join it.
    bool attachBearer = false;
    /// Signs in to the identity's own account when it has one already.
    bool retryStandaloneOnConflict = false;
    /// The person's answer to the question whether both accounts shall become one.
    std::optional<bool> confirmMerge;
};

/// The ways to sign in, and to link further identities. Their replies go to completeSignIn().
namespace api {

DeviceRegistrationInfo thisDevice();

Task<AuthResponse> authWithGoogle(QString idToken, IdentitySignIn options);
Task<AuthResponse> authWithApple(QString identityToken, std::optional<AppleFullName> fullName,
                                 std::optional<QString> email, std::optional<QString> authorizationCode,
                                 IdentitySignIn options);
Task<AuthResponse> authWithDevice(QString deviceId, QString deviceName, QString platform);
Task<AuthResponse> exchangeB2BToken(QString loginToken, QString deviceId);
Task<AuthResponse> refreshToken();
Task<SimpleResponse> forgotPassword(QString email);
Task<EmailCodeRequestResponse> requestEmailCode(QString email, QString deviceId);
Task<AuthResponse> verifyEmailCode(QString email, QString code, QString deviceId, EmailCodeIntent intent);
Task<bool> deviceHadAccount(QString deviceId);
Task<AuthResponse> login(QString email, QString password);
/// Signs in likewise, and joins the accounts when the person has confirmed it.
Task<AuthResponse> mergeWithEmail(QString email, QString password, bool confirmMerge);
Task<AuthResponse> registerAccount(QString email, QString password, std::optional<QString> name);
Task<LinkAccountResponse> linkWithApple(QString identityToken, std::optional<QString> email);
Task<LinkAccountResponse> linkWithGoogle(QString idToken);
Task<AuthByConfigTokenResponse> authByConfigToken(QString configToken);
/// Signs in with a code that another device shows, scanned or typed.
Task<AuthResponse> loginWithQR(std::optional<QString> token, std::optional<QString> shortCode);

} // namespace api
