/*
 * Lists the JSON fields of the usage types and turns a byte count that comes as text into one for
 * display.
 */
#include "TAVICore/usage/Usage.h"

#include "Platform/json/Json.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/language/Formatting.h"

JSON_FIELDS(VPNUsageStats, success, totalTimeSeconds, todayTimeSeconds, totalVolumeBytes, todayVolumeBytes,
            bytesReceived, bytesSent, totalConnections, lastConnectedAt, periodStart, periodEnd)
JSON_FIELDS(ConfigOwnerSubscriptionResponse, ownerEmail, totalTimeSeconds, todayTimeSeconds, totalVolumeBytes,
            todayVolumeBytes)
JSON_FIELDS(VPNDailyUsage, date, rxBytes, txBytes, totalBytes, vpnSeconds)
JSON_FIELDS(VPNDailyUsageResponse, series)

QString VPNUsageStats::formatBytes(const std::optional<QString> &bytes)
{
    const QString text = bytes.value_or("");
    // toLongLong() overlooks blanks around the number.
    const qint64 count = text == text.trimmed() ? text.toLongLong() : 0;
    // Below 1024 the plain number is shown, so "1023" stays in bytes and "1536" goes to
    // sizeText(). Text that is no number, or too large for 64 bits, has become 0 by then.
    return count >= 1 << 10 ? sizeText(count) : localized("unit_bytes", QString::number(count));
}
