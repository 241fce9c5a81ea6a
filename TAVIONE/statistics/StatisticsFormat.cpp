#include "TAVIONE/statistics/StatisticsFormat.h"

#include "Platform/texts/Format.h"
#include "Platform/texts/Wording.h"

static QString sizeText(qint64 bytes)
{
    if (bytes >= 1 << 30)
        return formatted(u"%.2f GB", bytes / double(1 << 30));
    if (bytes >= 1 << 20)
        return formatted(u"%.2f MB", bytes / double(1 << 20));
    return formatted(u"%.2f KB", bytes / 1024.0);
}

QString statisticsTimeText(qint64 seconds)
{
    const auto rest = formatted(u"%dh %dm", seconds % 86400 / 3600, seconds % 3600 / 60);
    return seconds < 86400 ? rest : formatted(u"%dd %s", seconds / 86400, rest);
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
    return volume ? sizeText(*volume) : "0 B";
}

QString trafficByteText(qint64 bytes)
{
    return bytes > 0 ? sizeText(bytes) : "0 B";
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
