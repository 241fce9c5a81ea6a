#include "TAVIONE/statistics/StatisticsDiskCache.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/values/Messages.h"
#include "TAVICore/account/OfflineAccountCache.h"

namespace {

constexpr auto key = "statistics_snapshot_v1";

struct Day : VPNDailyUsage {
    void fields(JsonFields &json)
    {
        json(NAMED(date));
        json("rx", rxBytes);
        json("tx", txBytes);
        json("total", totalBytes);
        json("secs", vpnSeconds);
    }
};

struct Stored {
    QString tokenHash;
    QList<ProfileStats> profiles;
    std::optional<ProfileStats> total;
    std::optional<QList<Day>> daily;

    void fields(JsonFields &json) { json(NAMED(tokenHash, profiles, total, daily)); }
};

} // namespace

StatisticsDiskCache::Snapshot StatisticsDiskCache::load()
{
    const auto stored = tryDecode<Stored>(Defaults::standard().get(key, QByteArray()));
    if (!stored || stored->tokenHash != OfflineAccountCache::ownerTag())
        return {};
    const auto days = stored->daily.value_or(QList<Day>());
    return {stored->profiles, {days.begin(), days.end()}};
}

void StatisticsDiskCache::save(const Snapshot &snapshot)
{
    const auto hash = OfflineAccountCache::ownerTag();
    if (!hash || snapshot.profiles.isEmpty())
        return;
    Stored stored{*hash, snapshot.profiles};
    if (snapshot.profiles.size() > 1)
        stored.total = ProfileStats::totalOf(snapshot.profiles);
    for (const auto &day : snapshot.daily)
        (stored.daily ? *stored.daily : stored.daily.emplace()) << Day{day};
    Defaults::standard().set(key, encode(stored));
}

void StatisticsDiskCache::forget()
{
    Defaults::standard().remove(key);
    post(StatisticsForgotten{});
}
