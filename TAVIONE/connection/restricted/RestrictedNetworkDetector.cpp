/*
 * Watches for connects that drag on, and gives them up when no host outside the tunnel can be
 * reached. start() observes the manager's status and the engine's; a turn to connecting in either
 * arms a watchdog in place of the earlier one. The watchdog waits in rounds of twenty seconds,
 * probes, and hands its verdict to the manager's recovery.
 */
#include "TAVIONE/connection/restricted/RestrictedNetworkDetector.h"

#include "Platform/tasks/Timing.h"
#include "Platform/world/World.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/StartMarks.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"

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
    // The manager may stay at connecting through several attempts, which SkipRepeats doesn't
    // report. The engine's own change gives such an attempt a fresh twenty seconds.
    engine_ = TrustZuriruService::shared().status.observe(
        [this](TrustZuriruStatus engine) {
            if (engine == TrustZuriruStatus::connecting)
                arm();
        },
        Published<TrustZuriruStatus>::SkipRepeats);
}

void RestrictedNetworkDetector::arm()
{
    watchdog_.cancel();
    watchdog_ = tasks_.start(watch());
}

Task<> RestrictedNetworkDetector::watch()
{
    auto &manager = VPNManager::shared();
    auto &recovery = manager.recovery();
    // A connect that still fetches is not judged, since its fallbacks are made for just such a network. A tunnel that
    // fell is not judged on its way back, since the router may be restarting, nor is a network that has just come.
    constexpr auto patience = 20s;
    // While one of the excuses below holds, another full round follows, so the probes come after
    // 20, 40 or 60 s and so on.
    do {
        if (!co_await sleep(patience) || manager.status.get() != VPNStatus::connecting)
            co_return;
        // Checked ahead of the probes, which would fail without a path as well and make being
        // offline look like a restricted network.
        if (!Network::shared().path->isSatisfied()) {
            AppLogger::vpn.error(
                "RestrictedNetwork: no network path while connecting → cutting the attempt, VPNManager "
                "decides entry vs offline");
            co_return recovery.cutForNoPath();
        }
    } while (manager.flow().isConnectInFlight() || recovery.drops.wasConnected || recovery.network.mayUplinkCome()
             || StartMarks::hasWaitedForKeychain(patience));

    // One host that answers is enough to call the network open.
    const bool isOpen = co_await RawReachability::anyReachable(canaries, 3s, Route::OutsideTunnel);
    if (isOpen) {
        AppLogger::vpn.info("RestrictedNetwork: probes mixed/passed, not flagging restricted");
    } else if (const auto &walk = manager.entries().entryWalk(); walk && !walk->exhausted()) {
        AppLogger::vpn.error("RestrictedNetwork: all probes failed, entry walk still has steps → not cutting");
    } else if (co_await isCancelled() || manager.status.get() != VPNStatus::connecting
               || manager.flow().isConnectInFlight()) {
        // The probes take time, in which the tunnel may have risen or a new connect begun, so the
        // state is read again before the verdict.
        AppLogger::vpn.info(
            "RestrictedNetwork: probes failed but the tunnel is up / no longer connecting → no verdict");
    } else {
        AppLogger::vpn.error("RestrictedNetwork: all probes failed → flagging restricted network");
        recovery.giveUp({.shown = Defeat::restrictedNetwork, .result = "stopped", .reason = "restricted_network"});
    }
}
