/*
 * Looks up the person's own address and place without taking the tunnel's for theirs. install()
 * hands APIClient and PublicIPGeoCache two functions that tell whether a tunnel may be up and
 * which hostnames are servers, and asks for the first refresh only after that. Both run() and
 * detectIfNeeded() give up before install() and wait for the VPN manager before they ask
 * ClientPublicIP.
 */
#include "TAVIONE/connection/location/UserGeoRefresher.h"

#include "TAVICore/api/APIClient.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/ClientPublicIP.h"
#include "TAVICore/network/PublicIPGeoCache.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/shell/AppMessages.h"

/// A tunnel may also be up without our knowing, as long as the profiles aren't loaded, and one that hangs on its way
/// down still carries traffic.
static bool mayTunnelBeUp()
{
    const auto &vpn = VPNManager::shared();
    return !vpn.profile().isVPNManagerReady() || vpn.status->isActive() || vpn.isZuriruActive()
        || vpn.profile().tunnelStatus() == TunnelStatus::disconnecting;
}

static QStringList serverHostnames()
{
    QStringList hosts;
    for (const auto &location : VPNLocationService::shared().locations()) {
        for (const auto &server : location.servers.value_or(QList<VPNLocationServer>()))
            hosts << server.hostname;
    }
    return hosts;
}

UserGeoRefresher &UserGeoRefresher::shared()
{
    return World::shared<UserGeoRefresher>();
}

void UserGeoRefresher::install()
{
    // Has to be set before the refresh() below, because run() gives up while this is false.
    isInstalled_ = true;
    APIClient::shared().isVPNActiveProvider = mayTunnelBeUp;
    PublicIPGeoCache::shared().serverHostnamesProvider = serverHostnames;
    activations_ = observe<AppDidBecomeActive>([this] { detectIfNeeded(); });
    refresh("cold-start");
}

TaskOwner::Started<void> UserGeoRefresher::refresh(const QString &reason)
{
    return tasks_.start(run(reason));
}

Task<> UserGeoRefresher::run(QString reason)
{
    // Without install() the tunnel's address would be taken for the person's.
    if (!isInstalled_)
        co_return;
    // The exchange tests and sets in one step, so a request that comes during the waits below ends
    // here without a message of its own.
    if (std::exchange(isRefreshing_, true)) {
        AppLogger::api.info("UserGeoRefresher: refresh in flight, skipping (%s)", reason);
        co_return;
    }
    AppLogger::api.info("UserGeoRefresher: refreshing (%s)", reason);
    co_await VPNManager::shared().waitForVPNManagerReady();
    co_await ClientPublicIP::shared().forceDetect();
    co_await PublicIPGeoCache::shared().refreshIfNeeded(true);
    // Lowered before the message goes out, so that a receiver who asks for another refresh isn't
    // turned away.
    isRefreshing_ = false;
    post(PublicIPGeoCacheUpdated{});
}

void UserGeoRefresher::detectIfNeeded()
{
    if (!isInstalled_)
        return;
    // The lambda captures nothing, as the coroutine may outlive the closure.
    tasks_.start([]() -> Task<> {
        co_await VPNManager::shared().waitForVPNManagerReady();
        co_await ClientPublicIP::shared().detectIfNeeded(false);
    });
}
