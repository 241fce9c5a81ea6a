/*
 * Reads the two permissions from the system and keeps the last answers for the page. Both stay
 * Unknown until refresh() has been called and its tasks have answered; each read then emits
 * changed() on its own. After a request for notifications the state is read again, while a request
 * for a VPN profile sets it from its own result.
 */
#include "TAVIONE/settings/PermissionsModel.h"

#include "Platform/desktop/Desktop.h"
#include "Platform/vpn/VPNClient.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationManager.h"

PermissionsModel::PermissionsModel()
{
    const auto returned = [this](bool isActive) {
        if (isActive)
            refresh();
    };
    focus_ = Desktop::shared().isActive.observe(returned, Published<bool>::SkipFirst);
}

void PermissionsModel::refresh()
{
    tasks_.start(readVPN());
    tasks_.start(readNotifications());
}

void PermissionsModel::requestVPNConfiguration()
{
    // The order matters: the flag is set only if a request really starts, and a second click while
    // one runs finds it set and does nothing.
    if (vpn_ != Granted && !std::exchange(isRequesting_, true))
        tasks_.start(awaitRequest());
}

// Unknown and Granted give false: before the first read nothing is offered, and afterwards only
// where a request can lead somewhere.
bool PermissionsModel::canRequestNotifications() const
{
    return notifications_ == Unavailable || (notifications_ == Refused && Notifications::shared().canOpenSettings());
}

void PermissionsModel::requestNotificationPermission()
{
    tasks_.start(askForNotifications());
}

Task<> PermissionsModel::askForNotifications()
{
    const auto status = co_await NotificationManager::authorizationStatus();
    if (status == NotificationPermission::notDetermined && co_await NotificationManager::requestPermission())
        HostedManager::shared().registerForRemoteNotifications();
    else if (status == NotificationPermission::denied && Notifications::shared().canOpenSettings())
        Notifications::shared().openSettings();
    co_await readNotifications();
}

Task<> PermissionsModel::readVPN()
{
    try {
        vpn_ = (co_await VPNClient::shared().loadAll()).isEmpty() ? Refused : Granted;
    } catch (const VPNError &) {
        // A failed read counts like an empty list, so the page can still offer the request.
        vpn_ = Refused;
    }
    Q_EMIT changed();
}

Task<> PermissionsModel::readNotifications()
{
    const auto status = co_await NotificationManager::authorizationStatus();
    // No desktop asks the person: undecided is one that has no service for them.
    notifications_ = isGranted(status) ? Granted : status == NotificationPermission::denied ? Refused : Unavailable;
    Q_EMIT changed();
}

Task<> PermissionsModel::awaitRequest()
{
    // The request goes through start() instead of being awaited directly, because it has to
    // outlive this object.
    vpn_ = co_await start(VPNManager::shared().ensureVPNConfiguration()) ? Granted : Refused;
    // Cleared after a refusal too, so that the person can ask again.
    isRequesting_ = false;
    Q_EMIT changed();
}
