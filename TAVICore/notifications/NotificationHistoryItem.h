#pragma once

class JsonFields;

/// A notification as it is kept to be read later.
struct NotificationHistoryItem {
    QString id;
    QString title;
    QString body;
    QDateTime timestamp;
    bool isRead = false;
    std::optional<QString> deepLink;
    std::optional<QString> campaignId;

    /// "5 min. ago"
    QString formattedDate() const;
    bool isToday() const;
    bool isYesterday() const;
    bool hasDeepLink() const { return deepLink && !deepLink->isEmpty(); }

    bool operator==(const NotificationHistoryItem &) const = default;
    void fields(JsonFields &json);
};

/// The sums of a history that has its newest item first.
struct NotificationStatistics {
    explicit NotificationStatistics(const QList<NotificationHistoryItem> &history);

    qint64 totalReceived;
    qint64 unreadCount;
    std::optional<QDateTime> lastReceivedDate;
};
