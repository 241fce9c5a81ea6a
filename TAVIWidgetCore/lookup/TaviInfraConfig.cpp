#include "TAVIWidgetCore/lookup/TaviInfraConfig.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/http/Session.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVIWidgetCore/WidgetAppLog.h"

namespace {

constexpr auto cacheKey = "tavi-infra-entries";
constexpr auto cacheTimeKey = "tavi-infra-entries-fetched-at";
constexpr auto maxAge = 86400s;

struct InfraConfigResponse {
    QList<TaviInfraEntry> entries;

    void fields(JsonFields &json) { json.defaulted(NAMED(entries)); }
};

} // namespace

JSON_FIELDS(TaviInfraEntry, ip, countryCode, country, city, label)

QList<TaviInfraEntry> TaviInfraConfig::entries()
{
    const auto builtIn = printJson(Program::shared().settings.value("InfraServers").toArray());
    QMap<QString, TaviInfraEntry> byAddress;
    for (const auto &list : {builtIn, AppGroup::defaults().get(cacheKey, QByteArray())}) {
        for (const auto &entry : tryDecodeEntries<TaviInfraEntry>(list))
            byAddress.insert(entry.ip, entry);
    }
    return byAddress.values();
}

Task<> TaviInfraConfig::refreshIfNeeded()
{
    const auto fetchedAt = AppGroup::defaults().get<QDateTime>(cacheTimeKey);
    const auto age = fetchedAt ? Clock::shared().ageOf(fetchedAt->toSecsSinceEpoch()) : std::nullopt;
    if (!age || *age > maxAge)
        co_await refreshNow();
}

Task<> TaviInfraConfig::refreshNow()
{
    Request request{.url = BrandConfig::current().apiBaseURL + "/config/vpn-infra-ips?format=full", .timeLimit = 8s};
    request.headers.set("Accept", "application/json");
    try {
        Session session({.totalLimit = request.timeLimit});
        const auto response = co_await session.send(request);
        if (response.status / 100 != 2) {
            WidgetAppLog::net.error("TaviInfraConfig HTTP %ld", response.status);
            co_return;
        }
        const auto entries = decode<InfraConfigResponse>(response.body).entries;
        AppGroup::defaults().transaction([&] {
            AppGroup::defaults().set(cacheKey, encode(entries));
            AppGroup::defaults().set(cacheTimeKey, Clock::shared().date());
        });
        WidgetAppLog::net.info("TaviInfraConfig refreshed: %ld entries", entries.size());
    } catch (const std::exception &error) {
        WidgetAppLog::net.error("TaviInfraConfig refresh failed: %s", error.what());
    }
}
