#pragma once

#include "Platform/network/HostAndPort.h"
#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

class EngineProfile;

enum class TrustZuriruStatus { disconnected, connecting, connected, reconnecting, disconnecting };
const QStringList &textsOf(TrustZuriruStatus);

/// Drives the tunnel's engine for the application: makes the engine's document of a link, starts and stops it,
/// and publishes what it reports.
class TrustZuriruService {
public:
    static TrustZuriruService &shared();
    TrustZuriruService();
    ~TrustZuriruService();

    /// Publishes every report of the engine, also one that changes nothing.
    Published<TrustZuriruStatus> status;

    /// Starts the engine on a link, and returns once the start is handed over. Throws for an invalid link, and when the
    /// profile can't be saved. Starts nothing when cancelled. Unless `routes` is empty, the tunnel carries only those.
    Task<> start(QString uri, QStringList routes);
    /// Stops the engine. False when there was nothing to stop, so that no report will follow.
    bool stop();
    /// Stops the engine, publishes "disconnected", and ignores further reports of the stopped tunnel.
    void reset();

private:
    struct Resolved {
        QStringList addresses;
        Seconds at{};
    };
    void setupEngineProfile();
    /// The node's literal addresses; none when its name can't be resolved.
    Task<QStringList> cachedOrResolvedAddresses(HostAndPort node);

    /// Shared, so that a running start keeps its profile alive through a reset().
    std::shared_ptr<EngineProfile> engineProfile_;
    /// Counts the profiles made; only the latest one's reports are published.
    int profiles_ = 0;
    /// By host and port.
    QHash<QString, Resolved> dnsCache_;
};
