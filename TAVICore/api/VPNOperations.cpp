/*
 * Implements the VPN calls of APIClient. fetchVPNConfig() also remembers parts of its reply in the
 * client's last… fields and passes its entries to the shared VPNEntries, which the two update
 * calls then bring forward. The endpoint, location and usage calls keep nothing here and hand on
 * the task of get() or post().
 */
#include "TAVICore/api/Endpoints.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/catalogue/VPNLocation.h"
#include "TAVICore/connection/VPNConfigResponse.h"
#include "TAVICore/usage/Usage.h"

Task<VPNAliveAnswer> APIClient::vpnAlive()
{
    const auto response = co_await send({.url = "/vpn/alive"}, {.requiresAuth = false, .freshSession = true});
    // Three outcomes are kept apart: no header gives nullopt, "1" gives true, and any other value
    // gives false.
    const auto viaZuriru = response.headers.value("X-TAVI-Via-Zuriru");
    co_return VPNAliveAnswer{response.status, viaZuriru.isNull() ? std::nullopt : std::optional(viaZuriru == "1")};
}

Task<VPNConfigResponse> APIClient::fetchVPNConfig(std::optional<QString> serverLocation)
{
    const QString query = serverLocation ? "?location=" + encoded(*serverLocation) : "";
    const auto reply = co_await get<VPNConfigResponse>("/vpn/config" + query);

    // An empty assignment stands in for a missing one. The group then falls back to
    // reply.assignedGroup, while assignedBy has no such fallback.
    const auto assignment = reply.assignment.value_or(VPNAssignment());
    lastAssignedGroup_ = assignment.group ? assignment.group : reply.assignedGroup;
    lastAssignedBy_ = assignment.assignedBy;
    lastReconnect_ = reply.reconnect;
    // A reply without a policy clears the previous one, but lastPolicyAt_ keeps the time of the
    // last policy received.
    lastPolicy_ = reply.policy ? std::make_shared<const VPNClientPolicy>(*reply.policy) : nullptr;
    if (reply.policy)
        lastPolicyAt_ = Clock::shared().now();
    // The handler runs when the fields above already hold this reply, but before its entries are
    // saved.
    if (reply.locationChanged)
        vpnLocationChangedHandler(*reply.locationChanged);
    // The flag is set anew by each reply, so one without entries turns it false. The order of the
    // conditions matters: save() is reached only when the others hold.
    auto &entries = VPNEntries::shared();
    // They bring credentials, which are gone after a sign-out.
    lastEntriesSaved_ = entries.enabled && hasAuthToken() && reply.entries && entries.save(*reply.entries);
    co_return reply;
}

Task<VPNEntriesUpdate> APIClient::fetchVPNEntriesUpdates(std::optional<qint64> cur)
{
    auto &entries = VPNEntries::shared();
    const auto stored = entries.storedBlock();
    // Version 0 is sent when no block is stored yet.
    QString path = "/vpn/config/updates?v=" + QString::number(stored ? stored->v : 0);
    if (cur)
        path += "&cur=" + QString::number(*cur);
    const auto response = co_await exchange({.url = path}, {.freshSession = true, .alsoReads = {403}});

    if (response.status == 403) {
        // The one refusal with a meaning of its own: the list is given inside the tunnel only.
        if (const auto update = entries.apply(response.body, response.status))
            co_return *update;
        // A 403 whose body apply() doesn't accept is treated as an ordinary refusal.
        throw errorOf(response);
    }
    const auto update = entries.apply(decoded<VPNEntriesUpdateResponse>(response));
    if (!update)
        throw APIError(APIError::InvalidResponse);
    co_return *update;
}

Task<bool> APIClient::fetchVPNNetLists()
{
    const Request request{.url = "/vpn/net-lists", .timeLimit = 10s};
    co_return VPNEntries::shared().apply(co_await ask<VPNNetListsResponse>(request, {.freshSession = true}));
}

Task<VPNEndpointsResponse> APIClient::fetchVPNEndpoints()
{
    // A full URL, because this path lies outside of the API's base URL: with the default brand,
    // ".../api/vpn/endpoints" and not ".../api/mobile/...".
    return get<VPNEndpointsResponse>(BrandInfo::apiOrigin() + "/api/vpn/endpoints");
}

Task<VPNLocationsResponse> APIClient::fetchVPNLocations()
{
    return get<VPNLocationsResponse>("/vpn/locations");
}

Task<VPNLocationSelectResponse> APIClient::selectVPNLocation(std::optional<qint64> locationId,
                                                             std::optional<QString> group)
{
    return post<VPNLocationSelectResponse>("/vpn/location",
                                           QJsonObject{{"locationId", toJson(locationId)}, {"group", toJson(group)}});
}

Task<VPNUsageStats> APIClient::fetchVPNUsageStats()
{
    return get<VPNUsageStats>("/vpn/usage-stats");
}
