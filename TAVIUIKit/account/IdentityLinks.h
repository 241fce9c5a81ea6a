#pragma once

#include "TAVICore/account/CompleteSignIn.h"

// Joining an identity, or a whole account, to the one that is signed in. What the service has been asked goes on to
// its end when the screen closes: the account has changed there, whether or not anybody looks.

/// The service's answer names somebody else than who is signed in.
struct LinkedToAnotherAccount : std::exception {
    const char *what() const noexcept override { return "linked to another account"; }
};

/// Makes the request, and notes the identity. True when it had been linked already.
Task<bool> linkIdentity(SignInWay way, Task<LinkAccountResponse> request);
/// Makes the request, and takes over the session of the account that remains.
Task<> mergeAccounts(SignInWay way, Task<AuthResponse> request);

/// Whether the identity has an account of its own, which the person may merge with this one.
bool asksForMerge(const std::exception_ptr &error, SignInWay way);
QString mergeErrorMessage(const std::exception_ptr &error, SignInWay way);
