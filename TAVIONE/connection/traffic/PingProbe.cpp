/*
 * Measures the tunnel's response time in a loop and gives the tunnel up after a run of failures.
 * Each reading goes to TrafficWatch's currentPingMs, where -1 stands for none. The failures belong
 * to one run, while the mute tunnels are counted across runs, so that reconnects which bring no
 * answer come to an end.
 */
#include "TAVIONE/connection/traffic/PingProbe.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/RawReachability.h"

void PingProbe::run()
{
    stop();
    tasks_.start(probe());
}

void PingProbe::stop()
{
    tasks_.cancelAll();
    manager_.traffic().currentPingMs = -1;
}

Task<> PingProbe::probe()
{
    constexpr int mostFailures = 5;
    const auto &targets = RawReachability::publicResolvers;
    const auto isUp = [this] { return manager_.status.get() == VPNStatus::connected; };
    int failures = 0;
    for (int number = 0; failures < mostFailures; ++number) {
        if (!co_await sleep(number == 0 ? 3s : 10s) || !isUp())
            co_return;
        // The targets take turns, so one resolver that doesn't answer can't alone make up a run of
        // failures when there are others.
        const auto &target = targets[number % targets.size()];
        const int ms = co_await measureTCPPing(target, RawReachability::resolverPort, 8s);
        // A late reading must not overwrite the -1 that stop() has set.
        if (co_await isCancelled() || !isUp())
            co_return;
        manager_.traffic().currentPingMs = ms;
        AppLogger::vpn.info("Ping result: %ld ms (target %s)", ms, target);
        // One answer clears both counts: four failures and a success start again from zero.
        if (ms >= 0)
            failures = muteTunnels_ = 0;
        else if (NetworkWait::hasNoPath())
            AppLogger::vpn.info("Ping probe failed but the DEVICE has no path — not counting it against the tunnel");
        else
            AppLogger::vpn.error("Ping probe failed (%ld/%ld consecutive, last target %s)", ++failures, mostFailures,
                                 target);
    }
    giveUpTunnel();
}

void PingProbe::giveUpTunnel()
{
    AppLogger::vpn.error("Zuriru reports connected but data plane is dead — triggering reconnect");
    auto &drops = manager_.recovery().drops;
    if (drops.isAutoReconnectInProgress || manager_.isManualDisconnect)
        return;
    // A tunnel that rises counts as recovered, and these never live long enough for the extension's own verdict.
    if (++muteTunnels_ > ClientPolicy::count("livenessRebuildsMax") && !manager_.isOnServiceChannel()) {
        // With a maximum of 2, the third mute tunnel in a row ends the connection. On the service
        // channel it is abandoned like the others, however many there were.
        forgetMuteTunnels();
        return manager_.recovery().giveUp({.reason = "liveness_gave_up", .noticeReason = "liveness_gave_up"});
    }
    drops.abandonTunnel("silent");
}
