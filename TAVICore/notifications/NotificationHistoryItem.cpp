/*
 * Turns a stored notification into what a list shows, and sums up a history. Day checks go by
 * local calendar days, while the relative text goes by elapsed seconds.
 */
#include "TAVICore/notifications/NotificationHistoryItem.h"

#include "Platform/json/Json.h"
#include "Platform/texts/Wording.h"
#include "Platform/time/Clock.h"

JSON_FIELDS(NotificationHistoryItem, id, title, body, timestamp, isRead, deepLink, campaignId)

static qint64 midnightsSince(const QDateTime &moment)
{
    // `daysTo` counts midnights passed, not spans of 24 hours: from 23:50 to 00:10 is 1, so
    // "yesterday" after twenty minutes. A future day gives a negative number, neither today nor
    // yesterday.
    return moment.toLocalTime().daysTo(Clock::shared().date().toLocalTime());
}

QString NotificationHistoryItem::formattedDate() const
{
    return relativeTimeText(double(timestamp.toSecsSinceEpoch()), Clock::shared().now());
}

bool NotificationHistoryItem::isToday() const
{
    return midnightsSince(timestamp) == 0;
}

bool NotificationHistoryItem::isYesterday() const
{
    return midnightsSince(timestamp) == 1;
}

NotificationStatistics::NotificationStatistics(const QList<NotificationHistoryItem> &history)
    : totalReceived(history.size()), unreadCount(std::ranges::count(history, false, &NotificationHistoryItem::isRead))
{
    if (!history.isEmpty())
        lastReceivedDate = history.first().timestamp;
}
