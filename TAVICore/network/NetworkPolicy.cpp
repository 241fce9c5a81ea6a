/*
 * Reads the network policy's JSON and derives addresses from its routes. allCIDRs() prefers a
 * route's ranges, firstBackendIP() its single addresses; both skip empty entries, so the bundled
 * default yields none.
 */
#include "TAVICore/network/NetworkPolicy.h"

#include "Platform/json/Json.h"
#include "TAVICore/brand/BrandInfo.h"

JSON_FIELDS(BackendRoute, host, ips, cidrs)
JSON_FIELDS(LimitedDns, servers, port, protocol)
JSON_FIELDS(NetworkPolicyResponse, version, updatedAt, backendRoutes, limitedDns)

NetworkPolicyResponse NetworkPolicyResponse::bundledDefault()
{
    return {.version = "bundled",
            .backendRoutes = {{.host = BrandInfo::apiHost(), .ips = QStringList(), .cidrs = QStringList()}}};
}

QStringList NetworkPolicyResponse::allCIDRs() const
{
    QStringList all;
    for (const auto &route : backendRoutes) {
        // A route's ranges replace its single addresses; they aren't added up. Without ranges,
        // each address becomes a range of one, where a colon marks IPv6.
        if (route.cidrs && !route.cidrs->isEmpty()) {
            all << *route.cidrs;
            continue;
        }
        for (const auto &ip : route.ips.value_or(QStringList())) {
            if (!ip.isEmpty())
                all << ip + (ip.contains(':') ? "/128" : "/32");
        }
    }
    return all;
}

std::optional<QString> NetworkPolicyResponse::firstBackendIP() const
{
    for (const auto &route : backendRoutes) {
        for (const auto &ip : route.ips.value_or(QStringList())) {
            if (!ip.isEmpty())
                return ip;
        }
        const QString range = route.cidrs.value_or(QStringList()).value(0);
        if (const QString ip = range.section('/', 0, 0, QString::SectionSkipEmpty); !ip.isEmpty())
            return ip;
    }
    return std::nullopt;
}
