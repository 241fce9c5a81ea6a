#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"

class VpnManager;

enum class TrustZuriruStatus { disconnected, connecting, connected, reconnecting, disconnecting };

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
    Task<> start(QString uri);
    /// Also takes back a start that is still being prepared.
    void stop();
    /// Stops, and tells nothing more of that tunnel.
    void reset();

private:
    struct Resolved {
        QString ip;
        double at = 0;
    };
    void setupVpnManager();
    Task<std::optional<QString>> cachedOrResolvedAddress(QString host);

    std::shared_ptr<VpnManager> vpnManager_;
    QHash<QString, Resolved> dnsCache_;
    int stops_ = 0;
};
