#include "TAVIWidgetCore/lookup/GeoFetcher.h"

#include "Platform/http/Session.h"
#include "Platform/json/Json.h"
#include "TAVIWidgetCore/WidgetAppLog.h"

namespace {

/// No further provider is asked after this.
constexpr auto budget = 12s;

std::optional<QString> textAt(QJsonValue value, const std::optional<QString> &path)
{
    for (const auto &key : path.value_or("").split('.', Qt::SkipEmptyParts))
        value = std::as_const(value)[key];
    if (value.isBool())
        return QString::number(value.toBool());
    if (value.isDouble())
        return QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest);
    return value.toString().isEmpty() ? std::nullopt : std::optional(value.toString());
}

bool isHostingCompany(const QString &isp)
{
    static const QRegularExpression names("cloudflare|google cloud|amazon|aws|ovh|hetzner|digitalocean|linode|vultr|"
                                          "netcup|microsoft azure|oracle cloud|alibaba cloud|datacamp");
    return isp.toLower().contains(names);
}

GeoResult parse(const QJsonValue &answer, const GeoProvider &provider)
{
    const auto &paths = provider.parsing;
    if (!answer.isObject())
        throw GeoError("Couldn't parse response: not a JSON object");
    const auto ip = textAt(answer, paths.ipPath);
    if (!ip)
        throw GeoError("Couldn't parse response: missing ip field at " + paths.ipPath);
    const bool isIPv6 = ip->contains(':');
    const auto isp = textAt(answer, paths.ispPath);
    return {.ipv4 = isIPv6 ? std::nullopt : ip,
            .ipv6 = isIPv6 ? ip : textAt(answer, paths.ipv6Path),
            .countryCode = textAt(answer, paths.countryCodePath),
            .countryName = textAt(answer, paths.countryNamePath),
            .city = textAt(answer, paths.cityPath),
            .region = textAt(answer, paths.regionPath),
            .isp = isp,
            .asn = textAt(answer, paths.asnPath),
            .vpnFlag = isHostingCompany(isp.value_or("")) ? GeoResult::VPNFlag::likely : GeoResult::VPNFlag::unknown,
            .fetchedAt = Clock::shared().date(),
            .providerID = provider.id};
}

Task<GeoResult> ask(GeoProvider provider)
{
    if (hostOf(provider.urlTemplate).isEmpty())
        throw GeoError("Provider URL is malformed.");
    Request request{.url = provider.urlTemplate};
    request.headers.set("Accept", "application/json");
    request.headers.set("User-Agent", "TAVI-Widget/1.0 (macOS)");
    Session session({.idleLimit = 10s, .totalLimit = 15s});
    const auto response = co_await session.send(request);
    if (response.status == 429)
        throw GeoError("Rate limit reached on provider.");
    if (response.status / 100 != 2)
        throw GeoError(formatted(u"Server returned HTTP %d.", response.status));
    co_return parse(parseJson(response.body), provider);
}

GeoResult withOwnNames(GeoResult result, const QList<TaviInfraEntry> &servers)
{
    const auto server = std::ranges::find_if(
        servers, [&](const TaviInfraEntry &entry) { return entry.ip == result.ipv4 || entry.ip == result.ipv6; });
    if (server == servers.end())
        return result;
    result.countryCode = server->countryCode ? server->countryCode : result.countryCode;
    result.countryName = server->country ? server->country : result.countryName;
    result.city = server->city ? server->city : result.city;
    result.isp = server->label.value_or("TAVI");
    result.vpnFlag = GeoResult::VPNFlag::confirmed;
    return result;
}

} // namespace

Task<GeoResult> GeoFetcher::fetch(QList<GeoProvider> providers, QList<TaviInfraEntry> servers)
{
    providers.removeIf([](const GeoProvider &provider) { return !provider.isEnabled; });
    if (providers.isEmpty())
        throw GeoError("No IP-lookup providers configured.");
    std::ranges::stable_sort(providers, {}, &GeoProvider::priority);

    const auto began = Clock::shared().uptime();
    QStringList errors;
    for (const auto &provider : providers) {
        if (Clock::shared().uptime() - began >= budget) {
            WidgetAppLog::geo.error("Geo budget spent — not trying %s", provider.id);
            break;
        }
        WidgetAppLog::geo.info("Fetching via %s", provider.id);
        try {
            co_return withOwnNames(co_await ask(provider), servers);
        } catch (const std::exception &error) {
            errors << QString::fromUtf8(error.what());
        }
        if (co_await isCancelled())
            break;
        WidgetAppLog::geo.error("Provider %s failed: %s", provider.id, errors.last());
    }
    throw GeoError(errors.isEmpty() ? "All providers failed." : "Lookup failed: " + errors.first());
}
