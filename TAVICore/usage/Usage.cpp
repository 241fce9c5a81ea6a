#include "TAVICore/usage/Usage.h"

#include "Platform/json/Json.h"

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
    constexpr std::pair<qint64, const char *> units[] = {{1 << 30, " GB"}, {1 << 20, " MB"}, {1 << 10, " KB"}};
    for (const auto &[size, unit] : units) {
        if (count >= size)
            return QString::number(double(count) / double(size), 'f', 2) + unit;
    }
    return QString::number(count) + " B";
}
