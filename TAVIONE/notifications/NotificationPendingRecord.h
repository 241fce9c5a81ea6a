#pragma once

class JsonFields;

/// A notification that another program of the brand has received, and left for the application's history.
struct NotificationPendingRecord {
    QString title;
    QString body;
    std::optional<QString> campaignId;
    std::optional<QString> deepLink;
    QDateTime timestamp;

    void fields(JsonFields &json);
};

/// Returns the waiting records and removes them from storage. A damaged list stays where it is.
QList<NotificationPendingRecord> drainPendingNotificationRecords();
