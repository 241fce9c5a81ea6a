/*
 * Keeps the place of the device's own address in the defaults. refreshIfNeeded() clears a stored
 * server address, takes the address that ClientPublicIP holds and asks the geo services in turn;
 * our own service follows when there is no address or none of them gave a usable place. Both ways
 * end in store(), which refuses server addresses and posts PublicIPGeoCacheUpdated. The servers'
 * addresses are resolved in the background, so one may be recognised only after it was stored;
 * that is why cached() checks at each read.
 */
#include "TAVICore/network/PublicIPGeoCache.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/values/Messages.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVICore/network/NetworkAPI.h"

namespace {

constexpr auto cacheKey = "cachedRealIP";
constexpr auto migratedKey = "cachedRealIPMigratedToV259";
constexpr auto lifetime = 1800s;

/// A service, and its keys for address, country, its code, city, latitude, longitude.
struct Provider {
    // Empty when the deployment names no host, in which case the service is passed over.
    QString url;
    // Must keep the order of `ours` in placeIn(), which pairs the two by position.
    const char *keys[6];
};

/// A place that somebody has written under keys of their own; nothing when one holds what doesn't belong there.
std::optional<IPInfoResponse> placeIn(const QJsonValue &json, std::span<const char *const, 6> keys)
{
    if (!json.isObject())
        return std::nullopt;
    const char *const ours[] = {"query", "country", "countryCode", "city", "lat", "lon"};
    QJsonObject renamed;
    // QJsonObject doesn't keep an undefined value, so a key that the reply lacks leaves its field
    // out.
    for (size_t field = 0; field < keys.size(); ++field)
        renamed.insert(ours[field], json[QLatin1StringView(keys[field])]);
    return tryDecode<IPInfoResponse>(printJson(renamed));
}

std::optional<IPInfoResponse> stored()
{
    return tryDecode<IPInfoResponse>(Defaults::standard().get(cacheKey, QByteArray()));
}

void migrateLegacyCacheIfNeeded()
{
    auto &defaults = Defaults::standard();
    if (defaults.get(migratedKey, false))
        return;
    // Only data that can't be read in the present form is converted; anything readable stays as it
    // is.
    if (const auto data = defaults.get<QByteArray>(cacheKey); data && !stored()) {
        const char *const keys[] = {"ip", "country", "", "city", "lat", "lon"};
        // Undecodable data becomes a JSON null here, which placeIn() refuses as no object, and so
        // the entry is removed.
        if (const auto place = placeIn(tryDecode<QJsonValue>(*data).value_or(QJsonValue()), keys)) {
            defaults.set(cacheKey, encode(*place));
            AppLogger::api.info("PublicIPGeoCache: migrated legacy IPLocationInfo cache → IPInfoResponse");
        } else {
            defaults.remove(cacheKey);
            AppLogger::api.error("PublicIPGeoCache: dropped unparseable legacy cache");
        }
    }
    // Also set when there was nothing to convert or the entry was dropped, so that this runs once.
    defaults.set(migratedKey, true);
}

} // namespace

PublicIPGeoCache &PublicIPGeoCache::shared()
{
    return World::shared<PublicIPGeoCache>();
}

PublicIPGeoCache::PublicIPGeoCache()
{
    migrateLegacyCacheIfNeeded();
}

bool PublicIPGeoCache::isServer(const std::optional<QString> &address)
{
    // While no server is known, this is false for each address. Asking also starts a lookup of the
    // servers when their set is empty or out of date.
    return !address.value_or("").isEmpty() && servers_.known(serverHostnamesProvider).contains(*address);
}

std::optional<IPInfoResponse> PublicIPGeoCache::cached()
{
    const auto place = stored();
    if (!place || !isServer(place->query))
        return place;
    // Reached only with a query that holds text, so the log line below may read it.
    Defaults::standard().remove(cacheKey);
    AppLogger::api.error("PublicIPGeoCache: cached() WIPED at read — IP %s matched known VPN server", *place->query);
    return std::nullopt;
}

void PublicIPGeoCache::purgePoisonedCache()
{
    const auto address = stored().value_or(IPInfoResponse()).query.value_or("");
    if (address.isEmpty())
        return;
    const auto &servers = servers_.known(serverHostnamesProvider);
    // An empty set means that the servers are unknown, not that the address is none of theirs, so
    // the place stays.
    if (servers.isEmpty()) {
        AppLogger::api.info("PublicIPGeoCache: skipping poisoning cleanup — no resolved server IPs (DNS likely "
                            "blocked, or provider not registered)");
    } else if (servers.contains(address)) {
        Defaults::standard().remove(cacheKey);
        AppLogger::api.error("PublicIPGeoCache: WIPED poisoned cache — cached IP %s matched a known VPN server",
                             address);
    }
}

Task<> PublicIPGeoCache::refreshIfNeeded(bool force)
{
    purgePoisonedCache();
    // Skips the lookup only if it isn't forced, the last one is less than 1800 s old and cached()
    // still serves a place. The time isn't stored, so the first call after a launch goes on even
    // when a place was kept.
    if (!force && Clock::shared().ageOf(lastFetchedAt_).value_or(lifetime) < lifetime && cached())
        co_return;

    const auto seed = ClientPublicIP::shared().ip();
    // A lookup of this address would put the device where the server is. The previous place stays,
    // and our own service isn't asked either.
    if (isServer(seed)) {
        AppLogger::api.error("PublicIPGeoCache: ClientPublicIP returned VPN-server IP %s — refusing as seed, purging "
                             "transport cache, keeping previous map cache",
                             *seed);
        ClientPublicIP::removeCachedSnapshot();
        co_return;
    }
    if (!seed)
        AppLogger::api.info("PublicIPGeoCache: ClientPublicIP nil — fallback to backend /ip-info");
    else if (co_await lookUpProviders(*seed))
        co_return;
    else
        AppLogger::api.info("PublicIPGeoCache: all third-party providers failed for %s — fallback to backend /ip-info",
                            *seed);
    co_await fetchFromBackend();
}

Task<> PublicIPGeoCache::serviceNamed(std::optional<QString> address)
{
    auto &detector = ClientPublicIP::shared();
    // The order matters: a detection runs only for an address that differs from the one held, and
    // once it finds any, nothing needs to be dropped.
    if (address == detector.ip() || co_await detector.forceDetect() || co_await isCancelled())
        co_return;
    // forceDetect() also gives false while the VPN is up. A missing address, one of our own or an
    // active tunnel says nothing about the device's own network, so the old address is kept.
    if (!address || isServer(address) || detector.isInfra(*address) || APIClient::shared().isVPNActiveProvider())
        co_return;
    AppLogger::api.info(
        "PublicIPGeoCache: the service sees %s, and nobody names another address — dropping the old one", *address);
    // Both go together, or the place would outlive the address that it belongs to.
    detector.forget();
    Defaults::standard().remove(cacheKey);
}

Task<bool> PublicIPGeoCache::lookUpProviders(QString address)
{
    const Provider providers[] = {
        {LookupClient::url("https", "GeoHosts", 0, "/" + address + "/json/"),
         {"ip", "country_name", "country_code", "city", "latitude", "longitude"}},
        {LookupClient::url("https", "GeoHosts", 1, "/" + address),
         {"ip", "country", "country_code", "city", "latitude", "longitude"}},
        {LookupClient::url("http", "IPEchoHosts", 0, "/json/" + address),
         {"query", "country", "countryCode", "city", "lat", "lon"}},
    };
    // Tried in this order until one place is stored. A service that gives no answer, lacks a
    // coordinate or names a server's address hands over to the next.
    for (const auto &[url, keys] : providers) {
        const auto reply = co_await providers_.get(url);
        if (!reply)
            continue;
        // store() reads both coordinates unchecked, so they must be present. A reply without
        // "success" counts as successful, since toBool(true) falls back on true.
        const auto place = placeIn(*reply, keys);
        if (!place || !place->lat || !place->lon || !(*reply)["success"].toBool(true))
            AppLogger::api.error("PublicIPGeoCache: %s missing lat/lon or success=false", url);
        else if (store(*place, url))
            co_return true;
    }
    co_return false;
}

Task<> PublicIPGeoCache::fetchFromBackend()
{
    const auto &isVPNActive = APIClient::shared().isVPNActiveProvider;
    try {
        // The tunnel is looked at before and after the request, because it may go up or down
        // meanwhile and either state could have shaped the answer.
        const bool wasVPNActive = isVPNActive();
        const auto place = co_await api::fetchIPInfo();
        // An exit need not have its server's address: through a tunnel, only what is known already proves itself.
        const auto known = ClientPublicIP::shared().ip();
        // With a tunnel at either moment, the answer counts only if it names the address already
        // known: no known address, or another one, leaves the cache alone. Without a tunnel, a
        // differing address is accepted.
        if ((wasVPNActive || isVPNActive()) && (!known || place.query != known))
            AppLogger::api.info("PublicIPGeoCache: backend /ip-info saw the tunnel's exit — keeping previous cache");
        else if (place.lat && place.lon)
            store(place, "tavione /ip-info (always-on-VPN fallback)");
        else
            AppLogger::api.error("PublicIPGeoCache: backend /ip-info returned no lat/lon");
    } catch (const std::exception &error) {
        AppLogger::api.error("PublicIPGeoCache: backend /ip-info failed: %s", error.what());
    }
}

// Callers must have checked that latitude and longitude are set, as the log line at the end reads
// them directly.
bool PublicIPGeoCache::store(const IPInfoResponse &place, const QString &source)
{
    if (isServer(place.query)) {
        AppLogger::api.error("PublicIPGeoCache: rejected response from %s — IP %s matches a VPN server (we're behind "
                             "tunnel)",
                             source, *place.query);
        return false;
    }
    Defaults::standard().set(cacheKey, encode(place));
    lastFetchedAt_ = Clock::shared().now();
    // Posted after the place is written, so that a receiver who calls cached() gets the new one.
    post(PublicIPGeoCacheUpdated{});
    AppLogger::api.info("PublicIPGeoCache: cached ip=%s lat=%f lon=%f via %s", place.query.value_or("?"), *place.lat,
                        *place.lon, source);
    return true;
}
