/*
 * Wraps the service's requests about the network in typed calls. Three of them read "/ip-info":
 * two turn the reply into a place, the strict one takes only its address.
 */
#include "TAVICore/network/NetworkAPI.h"

#include "TAVICore/api/Requests.h"
#include "TAVICore/content/RemoteConfig.h"
#include "TAVICore/network/PublicIPv4.h"

static IPInfoResponse placeOf(const IPInfoProxyResponse &reply)
{
    return {reply.ip, reply.country, reply.countryCode, reply.city, reply.lat, reply.lon};
}

Task<IPInfoResponse> api::fetchIPInfo()
{
    // A connection kept from earlier could still show the address from before a tunnel went up or
    // down.
    co_return placeOf(co_await get<IPInfoProxyResponse>("/ip-info", {.freshSession = true}));
}

Task<IPInfoResponse> api::fetchExitIPInfo()
{
    co_return placeOf(co_await get<IPInfoProxyResponse>("/ip-info", {.requiresAuth = false, .freshSession = true}));
}

Task<std::optional<QString>> api::fetchPublicIPStrict()
{
    const auto reply = co_await get<IPInfoProxyResponse>("/ip-info");
    // A missing address is tested as an empty text.
    co_return reply.success &&isPublicIPv4(reply.ip.value_or("")) ? reply.ip : std::nullopt;
}

Task<NetworkPolicyResponse> api::fetchNetworkPolicy()
{
    return get<NetworkPolicyResponse>("/network-policy");
}

Task<QStringList> api::fetchVpnInfraIPs()
{
    co_return (co_await get<VpnInfraIPsResponse>("/config/vpn-infra-ips")).ips;
}
