/*
 * Keeps the notification history, asks for the permission to notify, and withdraws the push token
 * at a sign-out. Whatever changes the history works on a copy and hands it to store(), which cuts
 * it, publishes it and writes it to the defaults. save() and drainExtensionNotifications() share
 * isRepeat(), so a campaign that arrives both ways within five minutes is kept once.
 */
#include "TAVIONE/notifications/NotificationManager.h"

#include "Platform/world/World.h"
#include "TAVICore/account/DevicesAPI.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/language/AppLanguage.h"
#include "TAVICore/language/LocalizationManager.h"
#include "TAVICore/prompts/PushPermissionGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/notifications/NotificationPendingRecord.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

static constexpr auto historyKey = "notification_history";
static constexpr auto mostItems = 50;
static constexpr auto repeatWindow = 300s;

static QString freshId()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

NotificationManager::NotificationManager()
    : history_(tryDecodeEntries<NotificationHistoryItem>(Defaults::standard().get(historyKey, QByteArray())))
{
}

NotificationManager &NotificationManager::shared()
{
    return World::shared<NotificationManager>();
}

void NotificationManager::save(const PushNotificationPayload &payload, const std::optional<QString> &messageId)
{
    const auto title = payload.title.value_or("");
    // The campaign comes before the message id, so two messages of one campaign count as the same.
    // With neither, nothing is held back and each call adds an entry.
    const auto &key = payload.campaignId ? payload.campaignId : messageId;
    if (key && isRepeat(*key, Clock::shared().now())) {
        AppLogger::hosted.info("Duplicate push, not re-saving to history: %s", *key);
        return;
    }
    auto history = history_.get();
    history.prepend({.id = freshId(),
                     .title = title,
                     .body = payload.body.value_or(""),
                     .timestamp = Clock::shared().date(),
                     .deepLink = payload.deepLink,
                     .campaignId = payload.campaignId});
    store(history);
    AppLogger::hosted.info("Notification saved to history: %s", title);
}

bool NotificationManager::isRepeat(const QString &key, double moment)
{
    // Drops the keys that lie 300 seconds or more from this moment, on either side, since drained
    // records bring their own times. A key seen at 1000 is a repeat at 1299 and new at 1300. A
    // repeat doesn't move the stored time, so one at 1200 doesn't extend the window.
    seen_.removeIf([&](const auto &seen) { return Seconds(std::abs(moment - seen.value())) >= repeatWindow; });
    if (seen_.contains(key))
        return true;
    seen_[key] = moment;
    return false;
}

void NotificationManager::markAllAsRead()
{
    auto history = history_.get();
    for (auto &item : history)
        item.isRead = true;
    store(history);
    AppLogger::hosted.info("All notifications marked as read");
}

void NotificationManager::drainExtensionNotifications()
{
    // The records have left their storage by now, so they must reach store() below or they are
    // lost.
    const auto records = drainPendingNotificationRecords();
    if (records.isEmpty())
        return;
    auto history = history_.get();
    for (const auto &record : records) {
        // The record's own time is compared, not the time of draining. A record without a campaign
        // is always added.
        if (!record.campaignId || !isRepeat(*record.campaignId, double(record.timestamp.toSecsSinceEpoch())))
            history.append(
                {freshId(), record.title, record.body, record.timestamp, false, record.deepLink, record.campaignId});
    }
    // The records were appended at the end, where store() cuts, so the newest must come forward
    // first. Entries with equal times keep their order.
    std::ranges::stable_sort(history, std::greater(), &NotificationHistoryItem::timestamp);
    store(history);
}

void NotificationManager::store(History history)
{
    // Keeps the first 50, so callers must pass the newest first: of 52 entries, the last two go.
    history_ = history.mid(0, mostItems);
    Defaults::standard().set(historyKey, encode(history_.get()));
}

Task<bool> NotificationManager::requestPermission()
{
    const auto status = co_await authorizationStatus();
    // Stays empty only when the request fails. Nothing is then written down as reported, so
    // reportPushPermissionIfChanged() can still report the permission later.
    std::optional<bool> granted = isGranted(status);
    if (status == NotificationPermission::notDetermined)
        granted = co_await askForPermission("settings");
    if (granted.has_value())
        Defaults::standard().set(lastReportedPermissionKey, QString(*granted ? "granted" : "denied"));
    co_return granted == true;
}

Task<std::optional<bool>> NotificationManager::askForPermission(QString source)
{
    std::optional<bool> granted;
    try {
        granted = co_await Notifications::shared().requestPermission();
        if (*granted)
            AppLogger::hosted.info("Notification permission granted");
        else
            AppLogger::hosted.error("Notification permission denied");
    } catch (const std::runtime_error &error) {
        AppLogger::hosted.error("Notification permission error: %s", error.what());
    }
    // A failed request is tracked as "denied" too, but the caller gets an empty value and can tell
    // the two apart.
    trackPermission(source, granted == true ? "granted" : "denied");
    co_return granted;
}

void NotificationManager::trackPermission(const QString &source, const QString &result)
{
    ClientEventQueue::shared().track({.event = "push_permission", .state = source, .result = result});
}

QString NotificationManager::pushLanguageCode()
{
    // Only the part before the first hyphen counts, so "pt-BR" is looked up as "pt". A language
    // that AppLanguage doesn't know becomes "en".
    const auto language =
        LocalizationManager::shared().currentLanguageCode().section('-', 0, 0, QString::SectionSkipEmpty);
    return AppLanguage::find(language) ? language : "en";
}

static Task<> unregisterPushToken(QString fcmToken, QString authToken)
{
    // This runs in the background with nobody to take an error, so a failure ends in the log.
    try {
        co_await api::unregisterDevice(fcmToken, authToken);
        AppLogger::hosted.info("Push address withdrawn");
    } catch (const std::exception &error) {
        AppLogger::hosted.error("Push address not withdrawn: %s", error.what());
    }
}

void NotificationManager::clearPushRegistration(const std::optional<QString> &fcmToken,
                                                const std::optional<QString> &authToken)
{
    // The local state goes first, so the token is forgotten even if the service can't be reached.
    // The request needs both tokens and is left out when either is missing or empty.
    Defaults::standard().set(HostedManager::isRegisteredKey, false);
    Defaults::standard().remove(HostedManager::tokenKey);
    if (!fcmToken.value_or("").isEmpty() && !authToken.value_or("").isEmpty())
        start(unregisterPushToken(*fcmToken, *authToken));
}

void configurePushPermissionGate()
{
    auto &gate = PushPermissionGate::shared();
    gate.analyticsLogger = [](const QString &event) { AnalyticsService::log(event); };
    start(gate.config.current());
}
