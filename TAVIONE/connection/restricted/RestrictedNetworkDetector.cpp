#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"

#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/network/RawReachability.h"
#include "TAVIONE/notifications/VPNEventNotifier.h"

/// Hosts that have nothing to do with the service, and that an open network always reaches.
static const QList<RawReachability::Target> canaries = {{"google.com"}, {"cloudflare.com"}};

RestrictedNetworkDetector &RestrictedNetworkDetector::shared()
{
    return World::shared<RestrictedNetworkDetector>();
}

void RestrictedNetworkDetector::start()
{
    auto &manager = VPNManager::shared();
    status_ = manager.status.observe(
        [this](const VPNStatus &status) {
            if (status == VPNStatus::connecting)
                arm();
            else if (status == VPNStatus::disconnected || status == VPNStatus::connected)
                watchdog_.cancel();
        },
        Published<VPNStatus>::SkipRepeats);
    // The time that the person takes to answer is not the network's.
    asking_ = manager.isRequestingVPNPermission.observe(
        [this](bool) {
            if (VPNManager::shared().status.get() == VPNStatus::connecting)
                arm();
        },
        Published<bool>::SkipRepeats | Published<bool>::SkipFirst);
}

void RestrictedNetworkDetector::arm()
{
    watchdog_.cancel();
    watchdog_ = tasks_.start(watch());
}

Task<> RestrictedNetworkDetector::watch()
{
    auto &manager = VPNManager::shared();
    do {
        if (!co_await sleep(20s) || manager.status.get() != VPNStatus::connecting)
            co_return;
    } while (manager.profile().isAskingPerson());

    if (!Network::shared().path->isSatisfied()) {
        AppLogger::vpn.error("RestrictedNetwork: no network path while connecting → cutting the attempt, VPNManager "
                             "decides entry vs offline");
        manager.disconnect(false, "no_path");
        co_return;
    }
    const bool isOpen = co_await RawReachability::anyReachable(canaries, 3s, Route::OutsideTunnel);
    if (isOpen) {
        AppLogger::vpn.info("RestrictedNetwork: probes mixed/passed, not flagging restricted");
    } else if (const auto &walk = manager.entries().entryWalk(); walk && !walk->exhausted()) {
        AppLogger::vpn.error("RestrictedNetwork: all probes failed, entry walk still has steps → not cutting");
    } else if (co_await isCancelled() || manager.status.get() != VPNStatus::connecting) {
        AppLogger::vpn.info(
            "RestrictedNetwork: probes failed but the tunnel is up / no longer connecting → no verdict");
    } else {
        AppLogger::vpn.error("RestrictedNetwork: all probes failed → flagging restricted network");
        // First, or the cut attempt would end the burst as any other failure does.
        manager.recovery().stopBurst("restricted_network");
        manager.disconnect(false);
        restrictedDetected = true;
        VPNEventNotifier::notifyRestrictedNetwork();
    }
}
