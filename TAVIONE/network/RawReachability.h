#pragma once

#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"

/// Bare TCP handshakes with hosts that always answer. While a tunnel is up they go through it, so an answer means
/// that it carries traffic.
struct RawReachability {
    struct Target {
        QString host;
        quint16 port = 443;
        bool operator==(const Target &) const = default;
    };

    static inline const QStringList publicResolvers = {"8.8.8.8", "9.9.9.9", "208.67.222.222", "1.1.1.1"};
    /// The port of the public resolvers. A test can't listen on 53, and sets another.
    static inline quint16 resolverPort = 53;

    /// The service's hosts, then the public resolvers.
    static QList<Target> targets();
    /// Tries all targets at once, and returns true as soon as one connects.
    static Task<bool> anyReachable(QList<Target> targets, Seconds timeout, Route route = Route::System);
};

/// The milliseconds that a TCP handshake took; -1 when it failed, ran out of time or was cancelled.
Task<int> measureTCPPing(QString host, quint16 port, Seconds timeout, Route route = Route::System);
