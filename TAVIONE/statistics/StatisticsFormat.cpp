#include "TAVIONE/statistics/StatisticsFormat.h"

#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/language/Formatting.h"

QString statisticsTimeText(qint64 seconds)
{
    const qint64 hours = seconds % 86400 / 3600, minutes = seconds % 3600 / 60;
    return seconds < 86400 ? localized("duration_hours_minutes", hours, minutes)
                           : localized("duration_days_hours_minutes", seconds / 86400, hours, minutes);
}

std::optional<qint64> volumeIn(const QString &text)
{
    bool isNumber = false;
    const auto bytes = text.toLongLong(&isNumber);
    return isNumber && text == text.trimmed() ? std::optional(bytes) : std::nullopt;
}

QString statisticsVolumeText(const QString &bytes)
{
    const auto volume = volumeIn(bytes);
    return volume ? sizeText(*volume) : localized("unit_bytes", "0");
}

QString trafficByteText(qint64 bytes)
{
    return bytes > 0 ? sizeText(bytes) : localized("unit_bytes", "0");
}

QString trafficDayLabel(const QString &day)
{
    const auto date = QDate::fromString(day, "yyyy-MM-dd");
    if (!date.isValid())
        return day;
    // The service's day, wherever the person is.
    auto label = dateTextFromTemplate(date.startOfDay(Qt::UTC).toSecsSinceEpoch(), "dMMM", {}, "UTC");
    if (label.endsWith('.'))
        label.chop(1);
    return label.replace(". ", " ");
}

qint64 boundedSum(qint64 one, qint64 other)
{
    using Limits = std::numeric_limits<qint64>;
    qint64 sum = 0;
    return qAddOverflow(one, other, &sum) ? (other > 0 ? Limits::max() : Limits::min()) : sum;
}
