/*
 * Fetches JSON from the hosts that a deployment names. url() joins scheme, host and path, and
 * gives an empty text where no host is set; get() turns that into no answer without sending
 * anything. Request errors end here in the log, so callers can simply go on to their next source.
 */
#include "TAVICore/network/LookupClient.h"

#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "TAVICore/log/AppLogger.h"

LookupClient::LookupClient(const char *user)
    : user_(user),
      session_({.idleLimit = 5s,
                .totalLimit = 5s,
                .cachePolicy = CachePolicy::IgnoreAll,
                .largestReply = 64 << 10,
                .redirectsToHTTPSOnly = true})
{
}

QString LookupClient::url(const QString &scheme, const QString &setting, int role, const QString &path)
{
    // A role beyond the end of the list gives an undefined value, whose text is empty.
    const auto host = Program::shared().settings.value(setting)[role].toString();
    return host.isEmpty() ? QString() : scheme + "://" + host + path;
}

Task<std::optional<QJsonValue>> LookupClient::get(QString url)
{
    if (url.isEmpty())
        co_return std::nullopt;
    try {
        const auto response = co_await session_.send({.url = url});
        if (response.status == 200)
            co_return parseJson(response.body);
        AppLogger::api.error("%s: %s non-200", user_, url);
    } catch (const std::exception &error) {
        AppLogger::api.error("%s: %s failed: %s", user_, url, error.what());
    }
    co_return std::nullopt;
}
