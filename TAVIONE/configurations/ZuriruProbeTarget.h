#pragma once

/// The node to probe, for its latency or in a diagnosis.
struct ZuriruProbeTarget {
    QString host;
    quint16 port = 0;
    /// Where the address comes from: "applied" is the node that the tunnel last ran on, "profile" the node of the
    /// account's own configuration, and "bundled" the caller's fallback.
    QString source;

    static ZuriruProbeTarget resolve(const QString &fallbackHost, quint16 defaultPort);

    bool operator==(const ZuriruProbeTarget &) const = default;
};
