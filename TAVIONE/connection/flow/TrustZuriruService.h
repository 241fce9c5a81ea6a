#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

class VpnManager;

enum class TrustZuriruStatus { disconnected, connecting, connected, reconnecting, disconnecting };
const QStringList &textsOf(TrustZuriruStatus);

/// Drives the tunnel's engine for the application: makes the engine's document of a link, starts and stops it,
/// and publishes what it reports.
class TrustZuriruService {
public:
    static TrustZuriruService &shared();
    TrustZuriruService();
    ~TrustZuriruService();

    /// Every report, also one that changes nothing.
    Published<TrustZuriruStatus> status;

    /// Returns when the start was handed over. Throws for a link that is none, and when the profile can't be saved.
    /// Cancelled, it starts nothing.
    Task<> start(QString uri);
    /// False when there was nothing to stop, so that no report will follow.
    bool stop();
    /// Stops, and tells nothing more of that tunnel.
    void reset();

private:
    struct Resolved {
        QString ip;
        Seconds at{};
    };
    void setupVpnManager();
    Task<std::optional<QString>> cachedOrResolvedAddress(QString host);

    /// A start keeps its own alive; the count tells the present one.
    std::shared_ptr<VpnManager> vpnManager_;
    int managers_ = 0;
    QHash<QString, Resolved> dnsCache_;
};
