#pragma once

#include "Platform/tasks/Task.h"

/// The provider gave no usable token, or there is no browser to ask it with.
struct BrowserSignInError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// OpenID Connect for a desktop program: the person signs in with their own browser, which brings the answer to a port
/// of this machine.
struct BrowserSignIn {
    QString authorizationURL;
    QString tokenURL;
    QString clientId;
    /// Some providers want one even of a program that can't keep it.
    QString clientSecret;
    /// What the browser shows in the end.
    QString farewell;
};

/// Waits for as long as the person takes. Throws TaskCancelled when they decline, BrowserSignInError, and URLError.
Task<QString> idTokenFromBrowser(BrowserSignIn provider);

/// What an ID token says. Its signature is for the service to check that takes it.
QJsonObject claimsOf(const QString &idToken);
