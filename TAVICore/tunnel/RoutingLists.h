#pragma once

/// Lists that the application keeps for the tunnel, which reads them at each start. Empty when there is none.
struct RoutingLists {
    /// The hosts whose traffic goes around the tunnel.
    static QStringList directAccessDomains();
    static bool storeDirectAccessDomains(const QStringList &domains);

    /// The DNS upstreams of a tunnel that reaches nothing but the service.
    static QStringList limitedDns();
    static void storeLimitedDns(const QStringList &upstreams);
};
