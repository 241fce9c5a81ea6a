/*
 * Sends the system's notification permission to the service and remembers in the standard defaults
 * what was sent, so that an unchanged state costs no request. The pair of name and granted flag is
 * stored only after the request succeeded, which is why a failed one is repeated by the next call.
 */
#include "TAVICore/notifications/NotificationPermissionReporter.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/notifications/Notifications.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/log/AppLogger.h"

static constexpr auto lastReportedStatusKey = "notification_permission_last_status";
static constexpr auto lastReportedGrantedKey = "notification_permission_last_granted";

Task<> NotificationPermissionReporter::report()
{
    // Indexed by the value of the permission, so the order must follow that enumeration.
    static constexpr const char *names[]{"notDetermined", "denied", "authorized", "provisional"};
    if (!SharedAuthKeychain::getToken())
        co_return;
    // Taken before the first wait: the account may change during either wait, and the answer for
    // one must not be noted for the next.
    const AccountEpoch asked;
    const auto permission = co_await Notifications::shared().permission();
    const QString name = names[int(permission)];
    const bool granted = isGranted(permission);
    auto &defaults = Defaults::standard();
    if (!asked.isCurrent()
        || (defaults.get<QString>(lastReportedStatusKey) == name
            && defaults.get<bool>(lastReportedGrantedKey) == granted))
        co_return;
    try {
        co_await api::reportNotificationPermission({SharedAuthKeychain::getOrCreateDeviceId(), name, granted});
    } catch (const APIError &error) {
        AppLogger::hosted.error("Notification permission report failed: %s", error.errorDescription());
        co_return;
    }
    // Without this second check, a sign-out during the request would be followed by a cache entry
    // that silences the next account's first report.
    if (!asked.isCurrent())
        co_return;
    defaults.set(lastReportedStatusKey, name);
    defaults.set(lastReportedGrantedKey, granted);
    AppLogger::hosted.info("Notification permission reported: %s granted=%s", name, granted);
}

void NotificationPermissionReporter::clearCache()
{
    Defaults::standard().removeAll({lastReportedStatusKey, lastReportedGrantedKey});
}
