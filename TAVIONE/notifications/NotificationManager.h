#pragma once

#include "Platform/notifications/Notifications.h"
#include "Platform/values/Published.h"
#include "TAVICore/notifications/NotificationHistoryItem.h"
#include "TAVICore/notifications/PushNotificationPayload.h"

/// Keeps the latest notifications to be read later, and knows whether the desktop shows any.
class NotificationManager {
public:
    using History = QList<NotificationHistoryItem>;

    NotificationManager();
    static NotificationManager &shared();

    /// The kept notifications, the newest first.
    const Published<History> &notificationHistory = history_;
    qint64 unreadCount() const { return NotificationStatistics(history_).unreadCount; }

    /// Adds a notification to the history, unless the same campaign or message came in the last five minutes.
    void save(const PushNotificationPayload &payload, const std::optional<QString> &messageId = {});
    void markAllAsRead();
    void forgetHistory() { store({}); }
    /// Adds to the history the notifications that other programs of the brand have left.
    void drainExtensionNotifications();

    static Task<NotificationPermission> authorizationStatus() { return Notifications::shared().permission(); }
    /// Returns whether notifications are allowed, and asks first (as "settings") if that is undecided.
    static Task<bool> requestPermission();
    /// Asks for the permission and tracks the answer under `source`. Returns nothing where there is nobody to ask.
    static Task<std::optional<bool>> askForPermission(QString source);
    static void trackPermission(const QString &source, const QString &result);
    static constexpr auto lastReportedPermissionKey = "push_permission_last_reported_v1";

    static QString pushLanguageCode();
    /// Forgets the push token at a sign-out and tells the service in the background. Pass the tokens as they were
    /// before the sign-out.
    static void clearPushRegistration(const std::optional<QString> &fcmToken, const std::optional<QString> &authToken);

private:
    bool isRepeat(const QString &key, double moment);
    void store(History history);

    Published<History> history_;
    /// When campaigns and messages came lately, in wall time.
    QHash<QString, double> seen_;
};

/// At launch: lets the gate tell what happens, and fetches its settings ahead of their use.
void configurePushPermissionGate();
