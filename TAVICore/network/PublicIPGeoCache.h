#pragma once

#include "TAVICore/network/IPInfo.h"
#include "TAVICore/network/LookupClient.h"
#include "TAVICore/network/ServerAddresses.h"

/// Posted when a place was stored, and after each run of UserGeoRefresher.
struct PublicIPGeoCacheUpdated {};

/// Keeps the device's own public address with its place, across launches. The services of the setting "GeoHosts" are
/// asked about the address that ClientPublicIP found, and our own service last. The address of one of our VPN
/// servers is neither kept nor served.
class PublicIPGeoCache {
public:
    static PublicIPGeoCache &shared();
    PublicIPGeoCache();

    /// Set by the application: the hosts of all VPN servers.
    ServerAddresses::Hostnames serverHostnamesProvider;

    std::optional<IPInfoResponse> cached();
    /// Unforced, a place is good for half an hour. Never throws.
    Task<> refreshIfNeeded(bool force);
    /// The service has just seen the device at this address. If that is a new one, it is detected anew; where nobody
    /// finds it, as in a network that speaks IPv6, the old one is dropped with its place.
    Task<> serviceNamed(std::optional<QString> address);

private:
    bool isServer(const std::optional<QString> &address);
    void purgePoisonedCache();
    Task<bool> lookUpProviders(QString address);
    Task<> fetchFromBackend();
    bool store(const IPInfoResponse &place, const QString &source);

    std::optional<double> lastFetchedAt_;
    LookupClient providers_{"PublicIPGeoCache"};
    ServerAddresses servers_;
};
