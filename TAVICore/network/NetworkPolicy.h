#pragma once

class JsonFields;

/// A host of the service, and where it is when its name can't be looked up.
struct BackendRoute {
    std::optional<QString> host;
    std::optional<QStringList> ips;
    std::optional<QStringList> cidrs;

    void fields(JsonFields &json);
};

/// The DNS servers of a tunnel that reaches nothing but the service.
struct LimitedDns {
    QStringList servers;
    std::optional<qint64> port;
    /// "tcp", "tls" or "dot"; anything else means UDP.
    std::optional<QString> protocol;

    void fields(JsonFields &json);
};

/// How the service itself is reached where names or hosts are blocked.
struct NetworkPolicyResponse {
    std::optional<QString> version;
    std::optional<QString> updatedAt;
    QList<BackendRoute> backendRoutes;
    std::optional<LimitedDns> limitedDns;

    /// Stands in until a policy was fetched: the service's host, and no address.
    static NetworkPolicyResponse bundledDefault();

    /// Every range of addresses that belongs to the service.
    QStringList allCIDRs() const;
    std::optional<QString> firstBackendIP() const;

    void fields(JsonFields &json);
};
