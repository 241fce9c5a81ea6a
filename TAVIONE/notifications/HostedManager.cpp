#include "TAVIONE/notifications/HostedManager.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/telemetry/AnalyticsService.h"
#include "TAVIONE/telemetry/StageReporter.h"

HostedManager &HostedManager::shared()
{
    return World::shared<HostedManager>();
}

void HostedManager::configure()
{
    if (std::exchange(isConfigured_, true))
        return;
    AppLogger::hosted.info(" Analytics collection: %s",
                           AnalyticsService::hasConsent() ? "enabled (consent given)" : "disabled (no consent yet)");
    upload_.start();
    activation_ = observe<AppDidBecomeActive>([this] { appDidBecomeActive(); });
}

void HostedManager::enableAnalyticsCollection()
{
    AppLogger::hosted.info(" Analytics collection enabled (user consent granted)");
    upload_.start();
    tasks_.start(StageReporter::shared().flush());
}

void HostedManager::appDidBecomeActive()
{
    registerForRemoteNotifications();
    NotificationManager::shared().drainExtensionNotifications();
    tasks_.start(NotificationPermissionReporter::report());
    tasks_.start(reportPushPermissionIfChanged());
    tasks_.start(StageReporter::shared().flush());
    tasks_.start(ClientEventQueue::shared().flush());
}

Task<> HostedManager::requestNotificationPermission(QString source)
{
    const auto status = co_await NotificationManager::authorizationStatus();
    if (status == NotificationPermission::notDetermined)
        co_await NotificationManager::askForPermission(source);
    else
        NotificationManager::trackPermission(source, isGranted(status) ? "granted" : "denied");
    co_await reportPushPermissionIfChanged();
    ClientEventQueue::shared().track({.event = "push_token_state", .result = "apns_requested", .detail = source});
    registerForRemoteNotifications();
}

Task<> HostedManager::reportPushPermissionIfChanged()
{
    static constexpr const char *words[]{"not_determined", "denied", "granted", "granted"};
    const QString word = words[int(co_await NotificationManager::authorizationStatus())];
    const auto key = NotificationManager::lastReportedPermissionKey;
    if (!SharedAuthKeychain::getToken() || Defaults::standard().get<QString>(key) == word)
        co_return;
    Defaults::standard().set(key, word);
    NotificationManager::trackPermission("changed", word);
}

void HostedManager::registerForRemoteNotifications()
{
    if (std::exchange(isRegistrationFailureReported_, true))
        return;
    AppLogger::app.info("APNs registration error: %s", "this desktop has no push service");
    ClientEventQueue::shared().track({.event = "push_token_state", .reason = "unsupported", .result = "apns_failed"});
}

void HostedManager::deleteToken()
{
    Defaults::standard().removeAll({"fcmToken", "fcm_token", "apns_token_last_reported_v1"});
}
