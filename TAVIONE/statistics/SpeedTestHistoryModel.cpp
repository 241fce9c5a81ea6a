#include "TAVIONE/statistics/SpeedTestHistoryModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/texts/Texts.h"
#include "Platform/texts/Wording.h"
#include "TAVICore/brand/BrandConfig.h"

JSON_FIELDS(SpeedTestHistoryItem, id, timestamp, downloadMbps, uploadMbps, latencyMs, protocolName, cfCode, cfCity)

QString SpeedTestHistoryItem::date() const
{
    return dateText(timestamp.toSecsSinceEpoch(), "dd.MM.yyyy HH:mm");
}

QString SpeedTestHistoryItem::connection() const
{
    if (protocolName.isEmpty() || protocolName == "Direct")
        return localized("direct_internet");
    return protocolName.toLower() == "trusttunnel" ? BrandConfig::current().vpnProfileName : protocolName;
}

QString SpeedTestHistoryItem::location() const
{
    const auto place = cfCity.isEmpty() ? cfCode : cfCity;
    return place.isEmpty() ? place : localized("speed_test_location", place);
}

QString SpeedTestHistoryItem::quality() const
{
    if (downloadMbps >= 20)
        return localized("speed_quality_good");
    return downloadMbps >= 5 ? localized("speed_quality_medium") : localized("speed_quality_poor");
}

QString SpeedTestHistoryItem::download() const
{
    return localized("unit_megabits_per_second", downloadMbps);
}

QString SpeedTestHistoryItem::upload() const
{
    return localized("unit_megabits_per_second", uploadMbps);
}

QString SpeedTestHistoryItem::latency() const
{
    return latencyMs < 1 ? QString() : localized("speed_test_milliseconds", latencyMs);
}

SpeedTestHistoryModel::SpeedTestHistoryModel()
{
    const auto stored = Defaults::standard().get("speedTestHistory", QByteArray());
    history_ = tryDecode<QList<SpeedTestHistoryItem>>(stored).value_or(history_);
    std::ranges::stable_sort(history_, std::greater(), &SpeedTestHistoryItem::timestamp);
}
