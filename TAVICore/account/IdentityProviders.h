#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/account/SignIn.h"

struct AppleCredential {
    /// Empty when there was none that could be read.
    QString identityToken;
    std::optional<AppleFullName> fullName;
    std::optional<QString> email;
    std::optional<QString> authorizationCode;
};

/// The other services that can say who a person is. Of one that is not set, no door, hint or row shows.
struct IdentityProviders {
    static IdentityProviders &shared();
    IdentityProviders();

    /// Opens the browser, and answers an ID token when the person is through there. Throws TaskCancelled when they
    /// decline. Set where the installation has the setting "GoogleClientID".
    std::function<Task<QString>()> google;
    /// Throws AppleSignInError. This desktop has no such service.
    std::function<Task<AppleCredential>()> apple;
};
