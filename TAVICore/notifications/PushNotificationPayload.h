#pragma once

class JsonFields;

enum class NotificationCategory { general, vpn, update, promotion };
const QStringList &textsOf(NotificationCategory);
/// The names of its symbol and its colour.
QString iconOf(NotificationCategory category);
QString colorOf(NotificationCategory category);

/// A button of a notification.
struct NotificationAction {
    QString id;
    QString title;
    std::optional<QString> deepLink;
    std::optional<QString> url;
    bool isDestructive = false;

    void fields(JsonFields &json);
};

/// What a notification says, and where it leads.
struct PushNotificationPayload {
    std::optional<QString> title, body, campaignId, deepLink, imageUrl, category;
    std::optional<qint64> badge;

    /// From the top level of a message; a value of another type counts as absent.
    static PushNotificationPayload from(const QJsonObject &userInfo);
    NotificationCategory notificationCategory() const;

    void fields(JsonFields &json);
};
