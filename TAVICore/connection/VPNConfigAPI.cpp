#include "TAVICore/connection/VPNConfigAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/catalogue/VPNEntries.h"

Task<VPNAliveAnswer> api::vpnAlive()
{
    const auto response =
        co_await APIClient::shared().send({.url = "/vpn/alive"}, {.requiresAuth = false, .freshSession = true});
    const auto viaZuriru = response.headers.value("X-TAVI-Via-Zuriru");
    co_return VPNAliveAnswer{response.status, viaZuriru.isNull() ? std::nullopt : std::optional(viaZuriru == "1")};
}

Task<VPNConfigAnswer> api::fetchVPNConfig(std::optional<QString> serverLocation)
{
    const QString query = serverLocation ? "?location=" + encoded(*serverLocation) : "";
    VPNConfigAnswer answer{co_await get<VPNConfigResponse>("/vpn/config" + query)};
    auto &client = APIClient::shared();
    if (answer.locationChanged)
        client.vpnLocationChangedHandler(*answer.locationChanged);
    auto &entries = VPNEntries::shared();
    // They bring credentials, which are gone after a sign-out.
    answer.entriesSaved = entries.enabled && client.hasAuthToken() && answer.entries && entries.save(*answer.entries);
    co_return answer;
}

void VPNAssignmentVerdict::fields(JsonFields &json)
{
    json.lenient(NAMED(refetchConfig, reconnect, locationsVersion, policy));
}

Task<std::optional<VPNAssignmentVerdict>> api::fetchVPNAssignment(QString appliedGroup, QString appliedHost)
{
    QStringList query;
    if (!appliedGroup.isEmpty())
        query << "applied=" + encoded(appliedGroup);
    if (!appliedHost.isEmpty())
        query << "appliedHost=" + encoded(appliedHost);
    const QString path = query.isEmpty() ? "/vpn/assignment" : "/vpn/assignment?" + query.join('&');
    const auto response = co_await APIClient::shared().exchange({.url = path}, {.alsoReads = {404, 501}});
    if (response.status == 404 || response.status == 501)
        co_return std::nullopt;
    co_return decoded<VPNAssignmentVerdict>(response);
}
