#include "TAVIONE/statistics/StatisticsDiskCache.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/values/Messages.h"
#include "TAVICore/credentials/KeychainHelper.h"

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

std::optional<QString> tokenHash()
{
    const auto token = KeychainHelper::shared().getToken();
    if (!token)
        return std::nullopt;
    return QString::fromLatin1(QCryptographicHash::hash(token->toUtf8(), QCryptographicHash::Sha256).toHex());
}

} // namespace

StatisticsDiskCache::Snapshot StatisticsDiskCache::load()
{
    const auto stored = tryDecode<Stored>(Defaults::standard().get(key, QByteArray()));
    if (!stored || stored->tokenHash != tokenHash())
        return {};
    const auto days = stored->daily.value_or(QList<Day>());
    return {stored->profiles, {days.begin(), days.end()}};
}

void StatisticsDiskCache::save(const Snapshot &snapshot)
{
    const auto hash = tokenHash();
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
