/*
 * Offers the catalogue's requests as free functions over the shared APIClient. The two update
 * functions pass what they receive to VPNEntries, which decides whether to accept it; the others
 * return the decoded answer and store nothing here.
 */
#include "TAVICore/catalogue/CatalogueAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/brand/BrandInfo.h"

Task<VPNEntriesUpdate> api::fetchVPNEntriesUpdates(std::optional<qint64> cur)
{
    auto &entries = VPNEntries::shared();
    // The stored block's version tells the service what this side already has; without a block it
    // is 0.
    const auto stored = entries.storedBlock();
    QString path = "/vpn/config/updates?v=" + QString::number(stored ? stored->v : 0);
    if (cur)
        path += "&cur=" + QString::number(*cur);
    // With 403 in alsoReads, that status comes back as a response whose body can be read below.
    const auto response =
        co_await APIClient::shared().exchange({.url = path}, {.freshSession = true, .alsoReads = {403}});

    if (response.status == 403) {
        // The one refusal with a meaning of its own: the list is given inside the tunnel only.
        if (const auto update = entries.apply(response.body, response.status))
            co_return *update;
        // Reached when the body of the 403 holds no update that apply() accepts.
        throw APIClient::shared().errorOf(response);
    }
    const auto update = entries.apply(decoded<VPNEntriesUpdateResponse>(response));
    // The answer could be decoded, but the entries didn't accept it, so the caller gets an error
    // and not an empty update.
    if (!update)
        throw APIError(APIError::InvalidResponse);
    co_return *update;
}

Task<bool> api::fetchVPNNetLists()
{
    const Request request{.url = "/vpn/net-lists", .timeLimit = 10s};
    // The result is that of apply(), not of the request: a failed request throws.
    co_return VPNEntries::shared().apply(co_await ask<VPNNetListsResponse>(request, {.freshSession = true}));
}

Task<VPNEndpointsResponse> api::fetchVPNEndpoints()
{
    return get<VPNEndpointsResponse>(BrandInfo::apiOrigin() + "/api/vpn/endpoints");
}

Task<VPNLocationsResponse> api::fetchVPNLocations()
{
    return get<VPNLocationsResponse>("/vpn/locations");
}

Task<VPNLocationSelectResponse> api::selectVPNLocation(std::optional<qint64> locationId, std::optional<QString> group)
{
    return post<VPNLocationSelectResponse>("/vpn/location",
                                           QJsonObject{{"locationId", toJson(locationId)}, {"group", toJson(group)}});
}
