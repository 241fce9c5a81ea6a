#include "TAVIONE/statistics/ProfileStats.h"

#include "Platform/json/Json.h"
#include "Platform/texts/Texts.h"
#include "TAVIONE/statistics/StatisticsFormat.h"

ProfileStats ProfileStats::totalOf(const QList<ProfileStats> &rows)
{
    const auto add = [](QString &sum, const QString &volume) {
        sum = QString::number(boundedSum(sum.toLongLong(), volumeIn(volume).value_or(0)));
    };
    ProfileStats total{.id = "total", .name = localized("statistics_total"), .borderColor = "orange"};
    for (const auto &row : rows) {
        total.totalTimeSeconds = boundedSum(total.totalTimeSeconds, row.totalTimeSeconds);
        total.todayTimeSeconds = boundedSum(total.todayTimeSeconds, row.todayTimeSeconds);
        add(total.totalVolumeBytes, row.totalVolumeBytes);
        add(total.todayVolumeBytes, row.todayVolumeBytes);
    }
    return total;
}

QStringList ProfileStats::figures() const
{
    return {statisticsTimeText(totalTimeSeconds), statisticsTimeText(todayTimeSeconds),
            statisticsVolumeText(totalVolumeBytes), statisticsVolumeText(todayVolumeBytes)};
}

void ProfileStats::fields(JsonFields &json)
{
    json(NAMED(id, name, ownerEmail, borderColor));
    json("totalTime", totalTimeSeconds);
    json("todayTime", todayTimeSeconds);
    json("totalVolume", totalVolumeBytes);
    json("todayVolume", todayVolumeBytes);
}
