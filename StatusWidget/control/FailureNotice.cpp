#include "StatusWidget/control/FailureNotice.h"

#include "Platform/notifications/Notifications.h"
#include "Platform/tasks/Promise.h"
#include "Platform/texts/Texts.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Messages.h"
#include "Platform/vpn/VPNClient.h"
#include "StatusWidget/control/TunnelSwitch.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVIWidgetCore/snapshot/WidgetLabels.h"

#include <QDBusConnection>

void FailureNotice::tell()
{
    if (TunnelSwitch::isApplicationRunning() || DesiredState::isSwitchedOff())
        return;
    QProcess teller;
    teller.setProgram(QCoreApplication::applicationFilePath());
    teller.setArguments({argument});
    // Whoever reads what the command prints would wait for this process.
    teller.setStandardOutputFile(QProcess::nullDevice());
    teller.setStandardErrorFile(QProcess::nullDevice());
    teller.startDetached();
}

Task<> FailureNotice::show()
{
    constexpr auto lifetime = 1h;
    Texts::shared().language = widgetLanguageCode();
    // Some desktops show it.
    QCoreApplication::setApplicationName(localized("app_name"));
    const Promise<bool> isUntrue;
    const auto tunnels = VPNClient::shared().observeStatus([isUntrue](const QString &, TunnelStatus status) {
        if (isActive(status))
            isUntrue.finish(true);
    });
    const auto leave = [isUntrue] { isUntrue.finish(false); };
    const auto end = Clock::shared().after(lifetime, leave);
    const auto click = observe<NotificationClicked>(leave);
    QDBusConnection::sessionBus().connect({}, "/org/freedesktop/DBus/Local", "org.freedesktop.DBus.Local",
                                          "Disconnected", qApp, SLOT(quit()));
    const auto id = "vpn_connect_failed";
    co_await Notifications::shared().show({.id = id,
                                           .title = localized("bg_reconnect_failed_title"),
                                           .body = localized("bg_reconnect_failed_body"),
                                           .action = localized("widget_open_application"),
                                           .isUrgent = true});
    if (co_await isUntrue)
        co_await Notifications::shared().withdraw(id);
}
