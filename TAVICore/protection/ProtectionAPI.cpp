/*
 * Builds the requests about the account's protection, all under one base path. The DNS calls hand
 * their tasks to the shared typed helpers, while the fetch of the blocker's rules uses the
 * client's plain exchange, because it needs the status and the ETag header as well as the body.
 */
#include "TAVICore/protection/ProtectionAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"

static QString protectionURL(const QString &path)
{
    return BrandInfo::apiOrigin() + "/api/account/protection" + path;
}

/// "lang=en" for "en-US".
static QString language(const QString &code)
{
    // Two characters are taken before the others are removed, so "e-US" gives "e". Only a to z
    // remain, which is why the value needs no encoding in the query.
    static const QRegularExpression noLetter("[^a-z]");
    return "lang=" + code.left(2).toLower().remove(noLetter);
}

Task<DNSProtectionState> api::fetchDNSProtection(QString today, std::optional<QString> lang)
{
    return get<DNSProtectionState>(
        protectionURL("?today=" + encoded(today) + (lang ? "&" + language(*lang) : QString())));
}

Task<DNSProtectionState> api::updateDNSProtection(DNSProtectionChange change, std::optional<QString> lang)
{
    return put<DNSProtectionState>(protectionURL(lang ? "?" + language(*lang) : QString()), change);
}

Task<DNSProtectionState> api::addDNSProtectionException(DNSProtectionExceptionBody exception, QString lang)
{
    return post<DNSProtectionState>(protectionURL("/exceptions?" + language(lang)), exception);
}

Task<DNSProtectionState> api::deleteDNSProtectionException(std::optional<QString> domain, QString today, QString lang)
{
    // Exactly one of the two fields is set. What counts is whether a domain was given, not its
    // text: an empty one doesn't turn into a request to remove all.
    const DNSProtectionExceptionDeleteBody body{
        .domain = domain, .all = domain ? std::nullopt : std::optional(true), .today = today};
    return post<DNSProtectionState>(protectionURL("/exceptions/delete?" + language(lang)), body);
}

Task<DNSProtectionStatsAck> api::postDNSProtectionStats(QList<DNSProtectionDay> days)
{
    const QJsonObject body{{"deviceId", SharedAuthKeychain::getOrCreateDeviceId()}, {"days", toJson(days)}};
    return post<DNSProtectionStatsAck>(protectionURL("/stats"), body);
}

Task<SafariRulesFetch> api::fetchSafariRules(std::optional<QString> etag)
{
    Request request{.url = protectionURL("/safari-rules"), .cachePolicy = CachePolicy::IgnoreLocal};
    // With the tag of the rules already held, the service can answer 304 instead of sending them
    // again.
    if (etag && !etag->isEmpty())
        request.headers.set("If-None-Match", *etag);
    // Both extra statuses are ordinary outcomes here, so they are read as responses and told apart
    // below.
    const auto response = co_await APIClient::shared().exchange(request, {.alsoReads = {304, 404}});
    if (response.status == 304)
        co_return SafariRulesFetch{SafariRulesFetch::notModified};
    if (response.status == 404)
        co_return SafariRulesFetch{SafariRulesFetch::noRulesYet};
    // Another status, such as 204, brings no list that could be stored, so it must not pass for
    // rules.
    if (response.status != 200)
        throw APIError::decodingError(std::make_exception_ptr(APIError(APIError::InvalidResponse)));
    const auto tag = response.headers.value("ETag");
    co_return SafariRulesFetch{SafariRulesFetch::rules, response.body,
                               tag.isNull() ? std::nullopt : std::optional(tag)};
}
