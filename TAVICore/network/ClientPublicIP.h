#pragma once

#include "TAVICore/network/LookupClient.h"

/// Finds the address under which the internet sees this device outside of the tunnel, and keeps it for the requests
/// to the service and for PublicIPGeoCache. The service races the echo services of the setting "IPEchoHosts"; an
/// answer that came through the tunnel is dropped. No operation throws.
class ClientPublicIP {
public:
    static ClientPublicIP &shared();
    ClientPublicIP();

    const std::optional<QString> &ip() const { return ip_; }
    /// The stored address, which requests name to the service.
    static std::optional<QString> cachedSnapshot();
    static void removeCachedSnapshot();

    /// Neither asks anybody while the VPN is up. Unforced, an address is good for half an hour.
    Task<> detectIfNeeded(bool force);
    /// False when nobody has named an address that counts.
    Task<bool> forceDetect();
    void forget();
    /// Whether the address is known to be one of the service's own.
    bool isInfra(const QString &address) const { return vpnInfraIPs_.contains(address); }

    /// Learns the addresses that give a request through the tunnel away; until then, those of the setting "InfraIPs".
    Task<> refreshInfraIPsFromBackend();

private:
    Task<bool> detect();
    Task<bool> raceSources();
    Task<bool> askBackend();
    Task<bool> probe(QString url, QString field, Seconds delay);
    bool accept(const QString &address, const QString &source);

    std::optional<QString> ip_;
    std::optional<double> lastDetectedAt_;
    QStringList vpnInfraIPs_;
    LookupClient echoes_{"ClientPublicIP"};
};
