/*
 * Puts notices about the VPN on the desktop and into the history, both through notify(). The ids
 * let tunnelIsUp() take back the notices that no longer hold once the tunnel is up.
 */
#include "TAVIONE/notifications/VPNEventNotifier.h"

#include "Platform/tasks/TaskOwner.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/notifications/NotificationManager.h"

// A failed reconnect and a lost connection share this id, so one withdrawal covers both.
static constexpr auto offId = "vpn_bg_reconnect_failed";
static constexpr auto restrictedId = "vpn_network_restricted";

static void notify(Notification notification)
{
    notification.action = localized("widget_open_application");
    // Saved before it is shown, so the history has the notice even when the desktop fails to show
    // it. It carries no campaign or message id, so repeated notices are all kept.
    NotificationManager::shared().save({.title = notification.title, .body = notification.body});
    start([notification]() -> Task<> {
        try {
            co_await Notifications::shared().show(notification);
        } catch (const std::exception &error) {
            AppLogger::hosted.error("VPNEventNotifier failed to send notification: %s", error.what());
        }
    });
}

static void notifyOff(const QString &reason)
{
    notify({.id = offId, .title = localized("bg_reconnect_failed_title"), .body = reason, .isUrgent = true});
}

void VPNEventNotifier::notifyRestrictedNetwork()
{
    notify({restrictedId, localized("problem_connection_title"), localized("problem_connection_tip1")});
}

void VPNEventNotifier::notifyBackgroundReconnectFailed()
{
    notifyOff(localized("bg_reconnect_failed_body"));
}

void VPNEventNotifier::notifyConnectionLost()
{
    notifyOff(localized("vpn_notice_lost_body"));
}

void VPNEventNotifier::notifyChoiceMissed(const QString &text)
{
    notify({"vpn_choice_missed", localized("vpn_notice_choice_missed_title"), text});
}

void VPNEventNotifier::tunnelIsUp()
{
    // The notice of a missed choice is left alone, as a running tunnel doesn't settle it.
    for (const auto *id : {offId, restrictedId})
        start(Notifications::shared().withdraw(id));
}
