#pragma once

#include "Platform/values/Messages.h"

// What a program is told of the person's account and session.

/// The service has refused the token for good.
struct AuthTokenExpired {};
/// The same, where a partner signs people in.
struct PartnerSessionRenewalNeeded {};
/// The service has replaced the token, and the new one may be another account's.
struct AuthTokenReplaced {};
/// The token may be another account's, or is: a merge has ended without a new session, or was made elsewhere.
struct MergeLeftOpen {};
struct AuthTokenSaved {};
/// The keychain did not take the token.
struct AuthTokenSaveFailed {};

/// A sign-in has brought the person's own tunnel configuration.
struct PersonalConfigReceived {
    QString uri;
};

struct UserDidLogout {
    bool accountDeleted = false;
};
/// Somebody has signed in who is not the person signed in before.
struct AccountIdentitySwitched {};
