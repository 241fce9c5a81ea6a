#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Observation.h"
#include "TAVICore/account/AccountEpoch.h"

/// The application's side of signing in: it gives the core and the doors their hooks, cleans up when the account
/// changes, and follows tokens that the service replaces or a partner must renew. Made at the launch.
class AuthAdapter {
public:
    static AuthAdapter &shared();
    AuthAdapter();

    /// Forgets the previous account, with the answers that are on their way to it, and keeps the session.
    /// completeSignIn() does this by itself where it is due.
    static void runAccountSwitchCleanup();
    /// Lets configurations and locations be fetched anew; the person stays signed in.
    static void clearConfigurationCaches();

private:
    void learnDeviceRow();
    void reopenKeyring();
    void compareAccounts();
    Task<> reconcileIdentity(bool isRepeat);
    static Task<> renewPartnerSession();

    /// The keyring has not taken the latest token.
    bool isTokenUnsaved_ = false;
    /// The token that the last comparison of accounts ended with.
    std::optional<QString> comparedToken_;
    /// The session for which the device has registered, or is doing so.
    std::optional<AccountEpoch> registered_;
    Task<> comparing_;
    std::optional<Task<>> renewing_;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
