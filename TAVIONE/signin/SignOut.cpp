#include "TAVIONE/signin/SignOut.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/usage/TrafficLedger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/signin/AuthAdapter.h"

static constexpr auto signedOutOfAccountKey = "tavi.deviceSignedOutOfAccount";

void signOut(bool accountDeleted)
{
    auto &defaults = Defaults::standard();
    auto &keychain = KeychainHelper::shared();
    defaults.set(signedOutOfAccountKey, accountDeleted ? std::nullopt : std::optional(true));
    if (!accountDeleted)
        ServiceChannelGate::markSignedOutDeliberately(true);

    RestrictedAreaInitController::shared().dismiss();
    VPNManager::shared().erasePersonalState();
    NotificationManager::clearPushRegistration(defaults.get<QString>("fcm_token"), keychain.getToken());
    AuthAdapter::wipeAccountState();
    TrafficLedger::setUser({});
    keychain.deleteToken();
    keychain.deleteUserInfo();
    keychain.deleteLastLoggedInUserId();

    CurrentAccount::shared().publish();
    post(UserDidLogout{accountDeleted});
}

bool isDeviceSignedOutOfAccount()
{
    return Defaults::standard().get(signedOutOfAccountKey, false);
}
