#include "TAVIONE/signin/SignOut.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/files/Files.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/usage/TrafficLedger.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/signin/AccountData.h"

static constexpr auto signedOutOfAccountKey = "tavi.deviceSignedOutOfAccount";
/// Present from the start of a sign-out until its wipe is complete; the value says whether the account was deleted.
static constexpr auto unfinishedKey = "tavi.unfinishedSignOut";

/// Stands for the same after a deletion, where the settings may take nothing: a full disk takes an empty file.
static QString deletionMarker()
{
    return Files::shared().library() + "/tavi-account-deleted.marker";
}

static Task<> finishWithProfile(Task<bool> profileIsEmpty)
{
    const bool isComplete = co_await profileIsEmpty;
    if (Defaults::standard().get(unfinishedKey, false))
        co_await VPNManager::shared().handleAccountDeleted();
    if (!isComplete)
        co_return;
    Defaults::standard().remove(unfinishedKey);
    Files::remove(deletionMarker());
}

/// Every step may be done twice.
static void wipe(bool accountDeleted)
{
    auto &keychain = KeychainHelper::shared();
    // First: a request with the dead token would have the device signed in anew.
    if (accountDeleted)
        SharedAuthKeychain::retireIdentityAfterAccountDeletion();
    RestrictedAreaInitController::shared().dismiss();
    VPNManager::shared().disconnect(true);
    const auto token = keychain.getToken();
    NotificationManager::clearPushRegistration(Defaults::standard().get<QString>(HostedManager::tokenKey), token);
    if (token)
        BypassSettingsManager::shared().sendLast(*token);
    start(finishWithProfile(forgetAccountData()));
    TrafficLedger::setUser({});
    keychain.deleteToken();
    keychain.deleteUserInfo();
    keychain.deleteLastLoggedInUserId();

    CurrentAccount::shared().publish();
    post(UserDidLogout{accountDeleted});
}

void signOut(bool accountDeleted)
{
    // The guest's door is the only way back into a guest's account.
    const bool hidesGuestDoor =
        !accountDeleted && AuthIdentityCache::knowledge() != AuthIdentityCache::IdentityKnowledge::deviceOnly;
    if (accountDeleted)
        Files::replace(deletionMarker(), {});
    else
        ServiceChannelGate::markSignedOutDeliberately(true);
    auto &defaults = Defaults::standard();
    defaults.transaction([&] {
        defaults.set(unfinishedKey, accountDeleted);
        defaults.set(signedOutOfAccountKey, hidesGuestDoor ? std::optional(true) : std::nullopt);
    });
    wipe(accountDeleted);
}

void finishInterruptedSignOut()
{
    // Somebody has signed in since, though the settings may not have taken it.
    if (!QFileInfo::exists(deletionMarker()) && !ServiceChannelGate::hasSignedOutMarker())
        return;
    if (const auto accountDeleted = Defaults::standard().get<bool>(unfinishedKey))
        return wipe(*accountDeleted);
    if (!KeychainHelper::shared().getLastLoggedInUserId())
        return;
    // A full disk has taken nothing of a sign-out but the mark.
    if (QFileInfo::exists(deletionMarker())) {
        signOut(true);
    } else if (ServiceChannelGate::signedOutDeliberately()) {
        // What the account has at the service may be newer by now.
        BypassSettingsManager::shared().forget();
        signOut();
    }
}

void dropInterruptedSignOut()
{
    Defaults::standard().remove(unfinishedKey);
    Files::remove(deletionMarker());
    ServiceChannelGate::markSignedOutDeliberately(false);
}

bool isDeviceSignedOutOfAccount()
{
    return Defaults::standard().get(signedOutOfAccountKey, false);
}
