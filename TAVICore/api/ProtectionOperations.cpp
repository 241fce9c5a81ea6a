/*
 * Reads and changes the DNS protection, its exceptions and rules, the IP information and the
 * bypass settings of the account. Most operations only choose a path and a record and leave the
 * rest to get(), put() and post(). The Safari rules and the site icons need statuses or raw bytes
 * that those don't give, so they work with exchange() and send() directly and judge the status
 * themselves.
 */
#include "Platform/network/Address.h"
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/connection/Bypass.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/network/IPInfo.h"
#include "TAVICore/protection/DNSProtectionState.h"
#include "TAVICore/usage/Usage.h"

static QString protectionURL(const QString &path)
{
    return BrandInfo::apiOrigin() + "/api/account/protection" + path;
}

/// "lang=en" for "en-US".
static QString language(const QString &code)
{
    // Runs after the cut to two characters and the lowering, so "e1" gives "lang=e". What is left
    // is a to z and needs no percent-encoding.
    static const QRegularExpression noLetter("[^a-z]");
    return "lang=" + code.left(2).toLower().remove(noLetter);
}

Task<DNSProtectionState> APIClient::fetchDNSProtection(QString today, std::optional<QString> lang)
{
    return get<DNSProtectionState>(
        protectionURL("?today=" + encoded(today) + (lang ? "&" + language(*lang) : QString())));
}

Task<DNSProtectionState> APIClient::updateDNSProtection(DNSProtectionChange change, std::optional<QString> lang)
{
    return put<DNSProtectionState>(protectionURL(lang ? "?" + language(*lang) : QString()), change);
}

Task<DNSProtectionState> APIClient::addDNSProtectionException(DNSProtectionExceptionBody exception, QString lang)
{
    return post<DNSProtectionState>(protectionURL("/exceptions?" + language(lang)), exception);
}

Task<DNSProtectionState> APIClient::deleteDNSProtectionException(std::optional<QString> domain, QString today,
                                                                 QString lang)
{
    // Just one of the two is set: with a domain, all stays empty; without one, all is true. A
    // caller that passes nullopt therefore asks for the removal of all exceptions.
    const DNSProtectionExceptionDeleteBody body{
        .domain = domain, .all = domain ? std::nullopt : std::optional(true), .today = today};
    return post<DNSProtectionState>(protectionURL("/exceptions/delete?" + language(lang)), body);
}

Task<DNSProtectionStatsAck> APIClient::postDNSProtectionStats(QList<DNSProtectionDay> days)
{
    const QJsonObject body{{"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}, {"days", toJson(days)}};
    return post<DNSProtectionStatsAck>(protectionURL("/stats"), body);
}

Task<SafariRulesFetch> APIClient::fetchSafariRules(std::optional<QString> etag)
{
    Request request{.url = protectionURL("/safari-rules"), .cachePolicy = CachePolicy::IgnoreLocal};
    // Without a tag the request is unconditional, and an empty one counts as none.
    if (etag && !etag->isEmpty())
        request.headers.set("If-None-Match", *etag);
    // exchange() would throw for 304 and 404 if they weren't listed. Here both are ordinary
    // outcomes with a result of their own.
    const auto response = co_await exchange(request, {.alsoReads = {304, 404}});
    if (response.status == 304)
        co_return SafariRulesFetch{SafariRulesFetch::notModified};
    if (response.status == 404)
        co_return SafariRulesFetch{SafariRulesFetch::noRulesYet};
    // exchange() returns any status from 200 to 299, but only a 200 is taken as a full set of
    // rules; a 204, for example, ends here.
    if (response.status != 200)
        throw APIError::decodingError(std::make_exception_ptr(APIError(APIError::InvalidResponse)));
    // A missing tag is handed out as nullopt, which makes the next fetch unconditional when it is
    // passed back as etag.
    const auto tag = response.headers.value("ETag");
    co_return SafariRulesFetch{SafariRulesFetch::rules, response.body,
                               tag.isNull() ? std::nullopt : std::optional(tag)};
}

Task<QList<VPNDailyUsage>> APIClient::fetchVPNDailyUsage(int days)
{
    const QString url = BrandInfo::apiOrigin() + "/api/vpn/analytics/me/daily?days=" + QString::number(days);
    co_return (co_await get<VPNDailyUsageResponse>(url)).series;
}

// The reply's success flag isn't carried over; of the operations here, only fetchPublicIPStrict()
// looks at it.
static IPInfoResponse placeOf(const IPInfoProxyResponse &reply)
{
    return {reply.ip, reply.country, reply.countryCode, reply.city, reply.lat, reply.lon};
}

Task<IPInfoResponse> APIClient::fetchIPInfo()
{
    co_return placeOf(co_await get<IPInfoProxyResponse>("/ip-info", {.freshSession = true}));
}

Task<IPInfoResponse> APIClient::fetchExitIPInfo()
{
    // Without requiresAuth, exchange() reads no token and throws a 401 at once, with no refresh
    // and no repetition.
    co_return placeOf(co_await get<IPInfoProxyResponse>("/ip-info", {.requiresAuth = false, .freshSession = true}));
}

Task<std::optional<QString>> APIClient::fetchPublicIPStrict()
{
    const auto reply = co_await get<IPInfoProxyResponse>("/ip-info");
    const QString ip = reply.ip.value_or("");
    // All three must hold: the service reports success, the text parses as IPv4, and the address
    // is a public one. Otherwise the caller gets nullopt, while a failed request still throws.
    const bool isTrusted = reply.success && !parseIPv4(ip).isNull() && isPublicAddress(ip);
    co_return isTrusted ? reply.ip : std::nullopt;
}

Task<BypassCatalog> APIClient::getBypassCatalog()
{
    return get<BypassCatalog>("/vpn/bypass-zones");
}

Task<QList<BypassZone>> APIClient::getBypassZones()
{
    co_return (co_await getBypassCatalog()).zones;
}

Task<BypassSettings> APIClient::getBypassSettings()
{
    return get<BypassSettings>("/vpn/bypass-settings");
}

Task<BypassSettings> APIClient::updateBypassSettings(BypassSettings settings)
{
    return put<BypassSettings>("/vpn/bypass-settings", settings);
}

// Sends the same PUT as updateBypassSettings(); only the record that the reply is read into
// differs.
Task<BypassSettingsSaveResult> APIClient::saveBypassSettings(BypassSettings settings)
{
    return put<BypassSettingsSaveResult>("/vpn/bypass-settings", settings);
}

Task<std::optional<QByteArray>> APIClient::fetchBypassSiteIcon(QString path)
{
    // Whole URLs stay as they are. "icons/a.png" and "/icons/a.png" both become the origin
    // followed by "/icons/a.png".
    if (!path.startsWith("http"))
        path = BrandInfo::apiOrigin() + (path.startsWith('/') ? "" : "/") + path;
    // send() returns whatever status came, without the errors and the token recovery of
    // exchange(), so the checks below are needed.
    const auto response = co_await send({.url = path});
    if (response.status == 404)
        co_return std::nullopt;
    if (response.status < 200 || response.status > 299)
        throw APIError::httpError(response.status);
    // A successful reply of another type, or with no bytes, counts as having no icon, just like a
    // 404, and isn't an error.
    const bool isImage = response.headers.value("Content-Type").toLower().startsWith("image/");
    co_return isImage && !response.body.isEmpty() ? std::optional(response.body) : std::nullopt;
}
