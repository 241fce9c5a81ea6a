/*
 * Keeps the network policy in memory and in the defaults, and fetches a new one once the stored
 * one is a day old. The constructor decodes the stored copy or falls back to the bundled default.
 * refresh() replaces it, stores it with the time, and passes the address and the resolvers on
 * through shareWithTunnel(). The lookups read the copy in memory, so they need no network.
 */
#include "TAVIONE/network/NetworkPolicyStore.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/network/HostAndPort.h"
#include "Platform/time/Clock.h"
#include "Platform/world/World.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVICore/tunnel/ZuriruRequests.h"

namespace {

constexpr auto policyKey = "networkPolicy";
constexpr auto fetchedAtKey = "networkPolicyFetchedAt";
constexpr auto lifetime = 24h;

/// The resolvers in the form that the engine takes: "tcp://192.0.2.1:53".
QStringList upstreamsOf(const LimitedDns &dns)
{
    const auto protocol = dns.protocol.value_or("tcp").toLower();
    const bool isTLS = protocol == "tls" || protocol == "dot";
    const QString scheme = isTLS ? "tls://" : protocol == "tcp" ? "tcp://" : "";
    QStringList upstreams;
    for (const auto &server : dns.servers)
        upstreams << scheme + HostAndPort{server, quint16(dns.port.value_or(isTLS ? 853 : 53))}.text();
    return upstreams;
}

} // namespace

NetworkPolicyStore &NetworkPolicyStore::shared()
{
    return World::shared<NetworkPolicyStore>();
}

NetworkPolicyStore::NetworkPolicyStore()
    : current_(tryDecode<NetworkPolicyResponse>(Defaults::standard().get<QByteArray>(policyKey, {}))
                   .value_or(NetworkPolicyResponse::bundledDefault()))
{
}

std::optional<QString> NetworkPolicyStore::directIP(const QString &host) const
{
    // Works on a copy, so that the routes of other hosts drop out of the choice but stay in the
    // policy.
    auto ofHost = current_;
    ofHost.backendRoutes.removeIf(
        [&](const BackendRoute &route) { return route.host.value_or("").compare(host, Qt::CaseInsensitive) != 0; });
    return ofHost.firstBackendIP();
}

QStringList NetworkPolicyStore::backendCIDRs() const
{
    const auto ranges = current_.allCIDRs();
    auto usable = ranges;
    // parseSubnet() gives a prefix length of -1 for text that is no subnet.
    usable.removeIf([](const QString &range) { return QHostAddress::parseSubnet(range).second < 0; });
    // None at all would mean no limit, where the engine had better refuse.
    return usable.isEmpty() ? ranges : usable;
}

Task<> NetworkPolicyStore::refresh()
{
    auto &defaults = Defaults::standard();
    // An age that can't be told counts as the full 24 hours, and so leads to a fetch.
    if (Clock::shared().ageOf(defaults.get(fetchedAtKey, 0.0)).value_or(lifetime) < lifetime)
        co_return;
    try {
        // An APIError leaves the policy and the stored time as they were, so the next call tries
        // again.
        current_ = co_await api::fetchNetworkPolicy();
        defaults.set(policyKey, encode(current_));
        defaults.set(fetchedAtKey, Clock::shared().now());
        shareWithTunnel();
    } catch (const APIError &error) {
        AppLogger::api.info("Network policy not refreshed: %s", error.what());
    }
}

void NetworkPolicyStore::shareWithTunnel() const
{
    ZuriruTransport::setDirectIP(current_.firstBackendIP().value_or(""));
    RoutingLists::storeLimitedDns(upstreamsOf(current_.limitedDns.value_or(LimitedDns())));
}
