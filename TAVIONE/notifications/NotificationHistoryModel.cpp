/*
 * Turns the notification history into rows that QML can show. The constructor fills them once, and
 * the observer calls follow() when the history changes, which includes the change that
 * setOnScreen() causes by marking everything as read.
 */
#include "TAVIONE/notifications/NotificationHistoryModel.h"

#include "Platform/texts/Wording.h"
#include "TAVIONE/notifications/NotificationManager.h"

NotificationHistoryModel::NotificationHistoryModel()
{
    follow();
    history_ = NotificationManager::shared().notificationHistory.observe([this](const auto &) { follow(); });
}

void NotificationHistoryModel::setOnScreen(bool isOnScreen)
{
    if (isOnScreen)
        NotificationManager::shared().markAllAsRead();
}

void NotificationHistoryModel::follow()
{
    QList<RowList::Row> rows;
    for (const auto &item : NotificationManager::shared().notificationHistory.get()) {
        const auto time = dateText(double(item.timestamp.toSecsSinceEpoch()), "dd.MM.yyyy HH:mm");
        rows.append({item.id, QVariant::fromValue(NotificationHistoryRow{item.title, item.body, time, item.isRead})});
    }
    // The rows are replaced before the signal, because isEmpty is read from them.
    rows_.set(rows);
    Q_EMIT changed();
}
