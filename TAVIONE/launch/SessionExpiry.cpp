#include "TAVIONE/launch/SessionExpiry.h"

#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/signin/DeviceSignIn.h"

SessionExpiry::SessionExpiry()
{
    expired_ = observe<AuthTokenExpired>([this] { recover(); });
    saved_ = observe<AuthTokenSaved>([this] { isRecovering_ = false; });
}

void SessionExpiry::recover()
{
    if (VPNManager::shared().isLimitedMode)
        return AppLogger::auth.info("authTokenExpired ignored — user limited/blocked (environmental 401)");
    if (std::exchange(isRecovering_, true))
        return AppLogger::auth.info("authTokenExpired ignored — a recovery is under way");
    AppLogger::auth.info("authTokenExpired: clearing tokens and recovering");
    CurrentAccount::shared().expire();

    using enum FirstRunCoordinator::WayIn;
    if (const auto way = FirstRunCoordinator::wayIn(); way == ownDoor) {
        post(UserDidLogout{});
        FirstRunCoordinator::shared().askForSignIn(true);
    } else if (way == signedOutByChoice) {
        AppLogger::auth.info("authTokenExpired: silent re-auth refused — this person signed out on purpose");
        post(UserDidLogout{});
    } else if (way == firstSignIn) {
        ClientEventQueue::shared().track(
            {.event = "launch_auth", .reason = "no_signin", .state = "refused", .detail = "mac_token_expired"});
        FirstRunCoordinator::shared().askForSignIn(false);
    } else if (signedInSilentlyAt_ && Clock::shared().sinceBoot() - *signedInSilentlyAt_ < 60s) {
        // A service that refuses each new token must not keep us signing in.
        AppLogger::auth.error("authTokenExpired: the token of the silent re-auth was refused too");
        DeviceSignIn::shared().pause();
    } else {
        tasks_.start(signInSilently());
    }
}

Task<> SessionExpiry::signInSilently()
{
    signedInSilentlyAt_ = Clock::shared().sinceBoot();
    const bool isBack = co_await DeviceSignIn::shared().silentDeviceReauth();
    isRecovering_ = false;
    if (!isBack && FirstRunCoordinator::wayIn() != FirstRunCoordinator::WayIn::signedOutByChoice)
        FirstRunCoordinator::shared().askForSignIn(false);
}
