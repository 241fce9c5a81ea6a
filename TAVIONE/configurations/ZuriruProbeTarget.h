#pragma once

/// The node to knock at, for its latency or in a diagnosis.
struct ZuriruProbeTarget {
    QString host;
    quint16 port = 0;
    /// "applied": the one that the tunnel last ran on. "profile": that of the account's own configuration.
    /// "bundled": the caller's fallback.
    QString source;

    static ZuriruProbeTarget resolve(const QString &fallbackHost, quint16 defaultPort);

    bool operator==(const ZuriruProbeTarget &) const = default;
};
