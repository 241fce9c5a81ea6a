/*
 * Signs in with nothing but the device's id and name. The request may run under a limit, and its
 * reply goes to completeSignIn().
 */
#include "TAVICore/account/SilentSignIn.h"

#include "Platform/process/Program.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AuthState.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"

Task<AuthResponse> authAsThisDevice(QString platform)
{
    const auto &name = Program::shared().computerName;
    return api::authWithDevice(SharedAuthKeychain::getOrCreateDeviceId(), name.isEmpty() ? "Mac" : name, platform);
}

Task<> signInSilently(SilentSignInOptions options)
{
    // The callback may be unset, which counts as no deliberate sign-out.
    if (const auto &signedOut = AuthState::shared().signedOutDeliberately; signedOut && signedOut())
        throw TaskCancelled();
    // Taken before the request goes out, so that completeSignIn() is given the epoch of the asking
    // and not that of the reply.
    const AccountEpoch asked;
    const auto request = authAsThisDevice(options.platform);
    const auto reply = co_await (options.limit ? withTimeout(*options.limit, request) : request);
    co_await completeSignIn(reply, SignInWay::silent, asked);
}
