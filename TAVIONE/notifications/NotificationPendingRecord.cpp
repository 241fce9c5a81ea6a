/*
 * Collects the notifications that other programs have left in the shared defaults, and clears them
 * in the same update.
 */
#include "TAVIONE/notifications/NotificationPendingRecord.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "TAVICore/brand/AppGroup.h"

JSON_FIELDS(NotificationPendingRecord, title, body, campaignId, deepLink, timestamp)

QList<NotificationPendingRecord> drainPendingNotificationRecords()
{
    using Records = QList<NotificationPendingRecord>;
    Records records;
    AppGroup::defaults().update<QByteArray>("nse_pending_notifications", [&](const std::optional<QByteArray> &stored) {
        records = tryDecode<Records>(stored.value_or("[]")).value_or(Records());
        // Returning nothing removes the entry. An unreadable list decodes to no records, and is
        // put back as it was.
        return records.isEmpty() ? stored : std::nullopt;
    });
    return records;
}
