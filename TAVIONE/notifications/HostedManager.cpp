/*
 * Gets a push token and delivers it to the service, reports the permission, and takes in push
 * messages. configure() hooks up the events, and each return to the application then registers
 * again, retries and flushes what waits. A token passes through didRegister() into the defaults,
 * and retryTokenRegistration() sends it. The stored token, the flag beside it and sending_
 * together decide what is sent and what counts as delivered.
 */
#include "TAVIONE/notifications/HostedManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/push/PushService.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ErrorReason.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/telemetry/AnalyticsService.h"
#include "TAVIONE/telemetry/StageReporter.h"

/// The heartbeat reads the push token under this key.
static constexpr auto heartbeatTokenKey = "fcmToken";
static constexpr auto lastReportedTokenKey = "apns_token_last_reported_v1";

static QString storedToken()
{
    return Defaults::standard().get<QString>(HostedManager::tokenKey, {});
}

HostedManager &HostedManager::shared()
{
    return World::shared<HostedManager>();
}

void HostedManager::configure()
{
    // A second call must not start the upload again or replace the observers.
    if (std::exchange(isConfigured_, true))
        return;
    AppLogger::hosted.info(" Analytics collection: %s",
                           AnalyticsService::hasConsent() ? "enabled (consent given)" : "disabled (no consent yet)");
    upload_.start();
    activation_ = observe<AppDidBecomeActive>([this] { appDidBecomeActive(); });
    messages_ = PushService::shared().observeMessages(handleBackgroundPush);
    taps_ = PushService::shared().observeTaps(handleTap);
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
    tasks_.start(retryPendingToken());
    NotificationManager::shared().drainExtensionNotifications();
    tasks_.start(NotificationPermissionReporter::report());
    tasks_.start(reportPushPermissionIfChanged());
    tasks_.start(StageReporter::shared().flush());
    tasks_.start(ClientEventQueue::shared().flush());
}

Task<> HostedManager::requestNotificationPermission(QString source)
{
    const auto status = co_await NotificationManager::authorizationStatus();
    // askForPermission() tracks the answer itself, so only a permission that was already decided
    // is tracked here.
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
    // Indexed by the value of NotificationPermission, so the order must match the enumeration; its
    // last two values both count as granted. A new value needs a word here, or the index runs past
    // the end.
    static constexpr const char *words[]{"not_determined", "denied", "granted", "granted"};
    const QString word = words[int(co_await NotificationManager::authorizationStatus())];
    const auto key = NotificationManager::lastReportedPermissionKey;
    // While signed out nothing is written down, so the same permission still gets reported after
    // the sign-in.
    if (!SharedAuthKeychain::getToken() || Defaults::standard().get<QString>(key) == word)
        co_return;
    Defaults::standard().set(key, word);
    NotificationManager::trackPermission("changed", word);
}

void HostedManager::registerForRemoteNotifications()
{
    tasks_.start([this]() -> Task<> {
        try {
            didRegister(co_await PushService::shared().registerDevice());
        } catch (const std::runtime_error &) {
            didFailToRegister(std::current_exception());
        }
    });
}

void HostedManager::didRegister(const QByteArray &deviceToken)
{
    AppLogger::app.info("APNs Device Token received (%ld bytes)", deviceToken.size());
    auto &defaults = Defaults::standard();
    const auto token = QString::fromLatin1(deviceToken.toHex());
    // This key is separate from the token's own, because a sign-out through
    // clearPushRegistration() removes only the latter. The same token is then stored and sent
    // again, but not reported as new.
    if (defaults.get<QString>(lastReportedTokenKey) != token) {
        defaults.set(lastReportedTokenKey, token);
        ClientEventQueue::shared().track({.event = "push_token_state", .result = "apns_ok"});
    }
    if (storedToken() != token) {
        // The flag falls before the new token is stored, so that the token is at no point marked
        // as delivered on the strength of the old one.
        defaults.set(isRegisteredKey, false);
        defaults.set(tokenKey, token);
        defaults.set(heartbeatTokenKey, token);
    }
    // This runs for an unchanged token as well, whatever the flag says. Where retryPendingToken()
    // is already sending the same one, sending_ stops the second attempt.
    tasks_.start(retryTokenRegistration());
}

void HostedManager::didFailToRegister(const std::exception_ptr &error)
{
    AppLogger::app.info("APNs registration error: %s", error);
    // Registration is repeated at each activation, so a lasting failure would otherwise fill the
    // queue with the same event. It is tracked once in the life of this object.
    if (!std::exchange(isRegistrationFailureReported_, true))
        ClientEventQueue::shared().track(
            {.event = "push_token_state", .reason = reasonOf(error), .result = "apns_failed"});
}

Task<> HostedManager::retryPendingToken()
{
    if (!Defaults::standard().get(isRegisteredKey, false))
        co_await retryTokenRegistration();
}

Task<> HostedManager::retryTokenRegistration()
{
    const std::pair delivery(storedToken(), AccountEpoch());
    // The exchange comes last, so that sending_ changes only when there is a token and somebody is
    // signed in. If the same token is already on its way for the same account, the exchange
    // changes nothing and the call ends. A new token or account takes over the slot and is sent at
    // once.
    if (delivery.first.isEmpty() || !SharedAuthKeychain::getToken() || std::exchange(sending_, delivery) == delivery)
        co_return;
    try {
        co_await registerDevice();
    } catch (const APIError &error) {
        AppLogger::hosted.error("Push token not registered: %s", error.what());
    }
    // If another delivery has taken the slot during the wait, it is still running and must keep
    // it.
    if (sending_ == delivery)
        sending_.reset();
}

Task<> HostedManager::registerDevice()
{
    const auto token = storedToken();
    const AccountEpoch asked;
    auto device = api::thisDevice();
    device.language = NotificationManager::pushLanguageCode();
    co_await api::registerDevice(token, device);
    // During the wait the token may have been replaced, or the account may have changed; the
    // answer then says nothing about the present pair, and the flag stays down. An empty token
    // registers the device but never counts as delivered.
    if (!token.isEmpty() && token == storedToken() && asked.isCurrent())
        Defaults::standard().set(isRegisteredKey, true);
}

void HostedManager::deleteToken()
{
    // The flag can stay as it is: the next token differs from the missing one, and didRegister()
    // then lowers it.
    Defaults::standard().removeAll({tokenKey, heartbeatTokenKey, lastReportedTokenKey});
}

void HostedManager::handleBackgroundPush(const QJsonObject &message)
{
    // It was meant for somebody who has signed out since.
    if (!SharedAuthKeychain::getToken())
        return;
    // The two checks are independent: a message with this action and a title both resets the
    // configuration and enters the history. One with neither title nor body leaves no entry.
    if (message["action"] == "reset_vpn_config")
        post(ConfigResetRequested{});
    if (const auto payload = PushNotificationPayload::from(message); payload.title || payload.body)
        NotificationManager::shared().save(payload);
}

void HostedManager::handleTap(const QJsonObject &message)
{
    if (const auto link = PushNotificationPayload::from(message).deepLink.value_or(""); !link.isEmpty())
        post(LinkArrived{link});
}
