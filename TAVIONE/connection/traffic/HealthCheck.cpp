/*
 * Watches a standing tunnel for silence and moves it to another entry, configuration or node when
 * a closer check fails. monitor() only counts silent minutes; the second in a row starts
 * runHealthCheck() as a task of its own, which asks for a verdict and picks the kind of move.
 * Moves pass takeHealthMove() first, which holds the cap and spends the reconnect budget. As each
 * verdict takes time, the connect generation is compared again before acting on it.
 */
#include "TAVIONE/connection/traffic/HealthCheck.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/RawReachability.h"

static constexpr auto reason = "health_check";

void HealthCheck::startMonitoring()
{
    stopMonitoring();
    monitor_ = tasks_.start(monitor());
}

Task<> HealthCheck::monitor()
{
    const auto receivedBytes = [this]() -> Task<quint64> {
        // Unreadable counts read as zero, and so look like a minute without new bytes.
        co_return (co_await manager_.traffic().tunnelTraffic()).value_or(TunnelTraffic()).receivedBytes;
    };
    quint64 seen = co_await receivedBytes();
    int misses = 0;
    while (co_await sleep(60s) && manager_.status.get() == VPNStatus::connected) {
        // The former count is kept while the new one is read: 900 and then 900 is silence, 900 and
        // then 950 is life. The probe is sent only after silence, and a device without a network
        // gets no miss.
        const auto before = std::exchange(seen, co_await receivedBytes());
        const bool isMiss = seen <= before && !co_await RawReachability::anyReachable(RawReachability::targets(), 8s)
            && !NetworkWait::hasNoPath();
        misses = isMiss ? misses + 1 : 0;
        // Silence at 60 s and 120 s starts a check; the next one needs two more misses.
        if (misses == 2 && !co_await isCancelled()) {
            misses = 0;
            // A move stops the monitoring, and must outlive it.
            tasks_.start(runHealthCheck());
        }
    }
}

Task<> HealthCheck::runHealthCheck()
{
    auto &traffic = manager_.traffic();
    const int generation = manager_.flow().connectGeneration();
    if (!traffic.isStillUp(generation))
        co_return;
    if (traffic.usesEntriesBlock()) {
        const auto check = co_await traffic.checkTrafficThroughZuriru(reason);
        // The move is taken last, because asking for it already uses up the allowance.
        if (check && !check->ok && takeHealthMove())
            co_await traffic.moveToNextEntry(reason, *check);
        co_return;
    }
    const auto verdict = co_await manager_.entries().node.downNodeVerdict();
    if (!traffic.isStillUp(generation))
        co_return;
    // A blocked verdict is only reported, as it names no node to move to.
    if (verdict.kind == RecoveryVerdict::blocked)
        ConnectReporter::reportFailover("blocked", reason);
    else if (verdict.kind == RecoveryVerdict::moveTo && takeHealthMove())
        co_await moveOffNode(verdict.endpoint, generation);
}

Task<> HealthCheck::moveOffNode(VPNEndpoint endpoint, int generation)
{
    // The next entry is tried first, then a fresh configuration, and the endpoint of the verdict
    // last. The bundled service account has neither of the first two, and goes straight to the
    // endpoint.
    if (!manager_.channel().isOnBundledServiceAccount()) {
        if (manager_.entries().recoverFromEntryDown(reason)) {
            co_await manager_.flow().reconnect(reason);
            co_return;
        }
        if (storedPersonalConfig())
            co_return co_await moveToFreshConfig(generation);
    }
    AppLogger::vpn.error("Health check: node is down — moving to %s", endpoint.domain);
    ConnectReporter::reportFailover("health_move", endpoint.domain);
    manager_.entries().node.replaceBy(endpoint);
    co_await manager_.flow().reconnect(reason);
}

Task<> HealthCheck::moveToFreshConfig(int generation)
{
    AppLogger::vpn.error("Health check: node is down — asking the server for a fresh config");
    try {
        storePersonalConfig((co_await manager_.config().fetchConfigWithRetries(1, reason)).config);
    } catch (const std::exception &) {
        // The stored configuration decides.
    }
    // The fetch may outlast the tunnel, and a newer connect must not be torn down for an old
    // verdict.
    if (!manager_.traffic().isStillUp(generation))
        co_return;
    const auto host = configHost(storedPersonalConfig().value_or(""));
    // The same host again would only lead back to the node that is down.
    if (!host || host == manager_.entries().node.lastAppliedZuriruHost()) {
        ConnectReporter::reportFailover("recovery_stuck", reason);
        co_return;
    }
    ConnectReporter::reportFailover("health_move", host);
    co_await manager_.flow().reconnect(reason);
}

bool HealthCheck::takeHealthMove()
{
    const Seconds forgetAfter(ClientPolicy::value("healthMoveForgetSec"));
    const auto now = Clock::shared().uptime();
    // The time runs from the last move, not the first, so moves that follow closely keep adding
    // up.
    if (now - lastMoveAt_ > forgetAfter)
        forgetMoves();
    // The cap is tested before the budget, so that a refused move costs no reconnect. With a cap
    // of 3, the fourth move pauses the monitoring.
    if (const int cap = ClientPolicy::count("healthMovesPerSession"); moves_ >= cap) {
        AppLogger::vpn.error("Health check: all %ld moves are used up — pausing", cap);
        ConnectReporter::reportFailover("recovery_stuck", "move_cap_reached");
        pauseMonitoring(forgetAfter);
        return false;
    }
    if (!ClientPolicy::takeServerReconnect([](const QString &line) { AppLogger::vpn.info("health_check: %s", line); }))
        return false;
    ++moves_;
    lastMoveAt_ = now;
    return true;
}

void HealthCheck::pauseMonitoring(Seconds duration)
{
    // Only the minute looks stop; the health check that called this runs on to its end.
    stopMonitoring();
    pause_ = Clock::shared().after(duration, [this] {
        // After the pause there may be no tunnel left to look at, and then nothing is restarted.
        if (manager_.status.get() != VPNStatus::connected)
            return;
        forgetMoves();
        startMonitoring();
        AppLogger::vpn.info("Health check: resumed after the pause");
    });
}
