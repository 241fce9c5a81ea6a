#include "TAVIONE/connection/AutoConnect.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "Platform/vpn/VPNClient.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/network/NetworkInfo.h"

namespace {

void defer(const QString &reason)
{
    AppLogger::vpn.info("Auto-connect: deferred (%s)", reason);
    ClientEventQueue::shared().track({.event = "autoconnect_deferred", .reason = reason});
}

Task<bool> fire()
{
    AppLogger::vpn.info("Auto-connect: connecting VPN");
    ClientEventQueue::shared().track({.event = "autoconnect_fired"});
    try {
        co_return co_await VPNManager::shared().connect(
            {.profileSubscriptionUrl = selectedProfileURL(), .isUnseen = true});
    } catch (const std::exception &error) {
        AppLogger::vpn.error("Auto-connect failed: %s", error.what());
        co_return false;
    }
}

/// Connects once more when a VPN service comes that was late at login, unless the person has helped themselves with
/// another VPN. On-demand does that only after a crash, since quitting withdraws the wish.
Task<> fireAtLaunch()
{
    const auto &vpn = VPNManager::shared();
    const Promise<> serviceStarted;
    const auto start = VPNClient::shared().observeServiceStart([serviceStarted] { serviceStarted.finish(); });
    // A service that has answered is not late: there is a profile then, or the person refuses one.
    if (co_await fire() || vpn.profile().current() || vpn.permissionDenied)
        co_return;
    const int generation = vpn.flow().connectGeneration();
    const auto otherVPNs = NetworkInfo::otherVPNInterfaceNames();
    co_await serviceStarted;
    // On-demand may be raising the tunnel all the same.
    co_await sleep(1s);
    if (AutoConnect::isOn() && vpn.flow().isUndisturbedSince(generation) && vpn.status->isDown()
        && !NetworkInfo::isOtherVPNInTheWay(otherVPNs))
        co_await fire();
}

Task<> standDownLeftover()
{
    auto &client = VPNClient::shared();
    QList<VPNProfile> profiles;
    try {
        profiles = co_await client.loadAll();
    } catch (const VPNError &error) {
        AppLogger::vpn.error("Failed to check tunnel status: %s", error.what());
    }
    // The wish is read only now, since the person may have pressed meanwhile.
    if (DesiredState::get() != false)
        co_return;
    for (const auto &profile : profiles) {
        if (auto &tunnel = client.connection(profile); isActive(tunnel.status)) {
            AppLogger::vpn.error("Auto-connect OFF but tunnel is running — disconnecting leftover tunnel");
            tunnel.stop();
        }
    }
    VPNManager::shared().standDownVPN("autoconnect_off_at_launch");
}

/// Without a session no configuration can be fetched, and a connect would fall back on the service channel.
bool hasNeitherSessionNorConfig()
{
    return !KeychainHelper::shared().getToken() && !VPNManager::shared().channel().personalConfig();
}

bool hasOnlyTheChannel()
{
    const auto source = SubscriptionStore::shared().getProtectedSubscription();
    return source && isServiceAccountConfig(source->url)
        && std::ranges::none_of(source->configStrings, isPersonalConfig);
}

} // namespace

bool AutoConnect::isOn()
{
    return Defaults::standard().get("autoConnect", false);
}

Task<> AutoConnect::atLaunch()
{
    const bool isWanted = isOn();
    if (!isWanted)
        defer("setting_off");
    auto &vpn = VPNManager::shared();
    // A switch-off of the last run doesn't count: the setting is there to overrule it.
    const bool wasSwitchedOff = vpn.isSwitchedOff();
    co_await sleep(3s);
    co_await vpn.waitForVPNManagerReady();
    if (!isWanted)
        co_await standDownLeftover();
    else if (vpn.isSwitchedOff() && (!wasSwitchedOff || vpn.userOffCount() > 0))
        defer("switched_off");
    else if (vpn.status.get() != VPNStatus::disconnected)
        defer("already_active");
    else if (hasNeitherSessionNorConfig())
        defer("no_config");
    else
        co_await fireAtLaunch();
}

Task<> AutoConnect::onceIfNeeded()
{
    constexpr auto doneKey = "tavi_did_auto_connect_once";
    if (Defaults::standard().has(doneKey))
        co_return;
    const auto &vpn = VPNManager::shared();
    if (hasOnlyTheChannel() || hasNeitherSessionNorConfig()) {
        defer("no_config");
    } else if (!vpn.status->isDown()) {
        defer("already_active");
        if (!vpn.isOnServiceChannel())
            Defaults::standard().set(doneKey, true);
    } else if (co_await fire()) {
        Defaults::standard().set(doneKey, true);
    } else {
        defer("connect_failed");
    }
}
