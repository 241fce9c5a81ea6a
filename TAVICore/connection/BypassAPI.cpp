#include "TAVICore/connection/BypassAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"

Task<BypassCatalog> api::getBypassCatalog()
{
    return get<BypassCatalog>("/vpn/bypass-zones");
}

Task<QList<BypassZone>> api::getBypassZones()
{
    co_return (co_await getBypassCatalog()).zones;
}

Task<BypassSettings> api::getBypassSettings()
{
    return get<BypassSettings>("/vpn/bypass-settings");
}

Task<BypassSettings> api::updateBypassSettings(BypassSettings settings)
{
    return put<BypassSettings>("/vpn/bypass-settings", settings);
}

Task<BypassSettingsSaveResult> api::saveBypassSettings(BypassSettings settings)
{
    return ask<BypassSettingsSaveResult>({.method = "PUT", .url = "/vpn/bypass-settings", .body = encode(settings)},
                                         {.replacesAll = true});
}

Task<> api::saveBypassSettings(BypassSettings settings, QString authToken)
{
    Request request{.method = "PUT", .url = "/vpn/bypass-settings", .body = encode(settings), .timeLimit = 12s};
    request.headers.set("Authorization", "Bearer " + authToken);
    co_await ask<void>(request, {.requiresAuth = false});
}

Task<std::optional<QByteArray>> api::fetchBypassSiteIcon(QString path)
{
    if (!path.startsWith("http"))
        path = BrandInfo::apiOrigin() + (path.startsWith('/') ? "" : "/") + path;
    if (!path.startsWith("https://"))
        co_return std::nullopt;
    const auto response = co_await APIClient::shared().send({.url = path});
    if (response.status == 404)
        co_return std::nullopt;
    if (response.status < 200 || response.status > 299)
        throw APIError::httpError(response.status);
    const bool isImage = response.headers.value("Content-Type").toLower().startsWith("image/");
    co_return isImage && !response.body.isEmpty() ? std::optional(response.body) : std::nullopt;
}
