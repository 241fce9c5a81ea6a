#pragma once

class JsonFields;

/// A server that carries the service channel, the tunnel that reaches nothing but the service itself.
struct VPNEndpoint {
    QString domain;
    qint64 port = 0;
    QString protocol = "http2";

    bool operator==(const VPNEndpoint &) const = default;
    void fields(JsonFields &json);
};

struct VPNEndpointsResponse {
    QList<VPNEndpoint> endpoints;
    /// How many may be probed at the same time.
    std::optional<qint64> parallelProbeCount;
    std::optional<QString> updatedAt;

    void fields(JsonFields &json);
};
