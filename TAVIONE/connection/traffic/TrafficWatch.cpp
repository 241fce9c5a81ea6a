/*
 * Holds the watches over a tunnel's traffic and decides what a failed traffic check leads to.
 * After a connect, checkAfterConnect() either confirms the tunnel or reports it silent and lets
 * leaveSilentEntry() move on or end the burst. Later checks, for the health check or a change of
 * network, go through checkTrafficThroughZuriru() and leave the move to their caller. The flag
 * isCheckingTraffic keeps the two kinds apart, and the connect generation shows whether a verdict
 * still concerns the present tunnel.
 */
#include "TAVIONE/connection/traffic/TrafficWatch.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkMonitor.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/network/NetworkInfo.h"

/// The first answer takes a new TLS connection through the tunnel: several times as long as the way to the entry.
static Seconds checkLimitOn(const QString &net)
{
    const Seconds usual(ClientPolicy::value("trafficCheckSec"));
    const auto entry = ZuriruEntryRecord::lastEntry();
    const Seconds way = std::chrono::milliseconds(entry ? entry->pingMs.value_or(0) : 0);
    // With a usual limit of 3 s, a way of 200 ms keeps 3 s, or 6 s on cellular; a way of 1200 ms
    // asks for 12 s and gets 10 s. An unknown way counts as zero.
    return std::min<Seconds>(std::max(net == "cellular" ? 2 * usual : usual, 10 * way), 10s);
}

TrafficWatch::TrafficWatch(VPNManager &manager)
    : firstByte(manager), deadLocation(manager), health(manager), ping(manager), manager_(manager)
{
}

std::optional<Task<TrafficCheck>> TrafficWatch::runTrafficCheck(std::optional<double> since)
{
    const auto &entries = manager_.entries();
    // Without a walk and a block there is no next entry to turn to, so the connect goes unchecked.
    if (!entries.entryWalk() || !entries.currentEntriesBlock() || manager_.channel().isOnBundledServiceAccount())
        return {};
    trafficCheckTask_.cancel();
    trafficCheckTask_ = tasks_.start(checkAfterConnect(since));
    isCheckingTraffic = true;
    return trafficCheckTask_;
}

Task<TrafficCheck> TrafficWatch::checkAfterConnect(std::optional<double> since)
{
    // Taken before the wait, so that the seconds hold only the time until the tunnel came up; the
    // length of the check is added on failure.
    auto result = FirstByteWatch::resultFor(manager_, since);
    const auto net = manager_.recovery().network.networkKind();
    const auto limit = checkLimitOn(net);
    auto check = co_await raceTrafficCheck(limit);
    check.limitSec = limit.count();
    check.net = net;
    // Whoever cancelled the check looks after the flag, and a half-finished check must not replace
    // the last fields.
    if (co_await isCancelled())
        co_return check;

    // FirstByteWatch reads these once the check has ended, so they are stored on success and
    // failure alike.
    lastTrafficCheckFields = check.fields();
    if (check.ok) {
        manager_.reporter().noteConnectedRoute();
        manager_.recovery().finishBurst("connected");
        isCheckingTraffic = false;
        co_return check;
    }
    // Without a network there is no verdict, and the tunnel is left to the later watches.
    if (manager_.recovery().network.deviceOffline()) {
        manager_.recovery().stopBurst("no_network");
        isCheckingTraffic = false;
        co_return check;
    }
    // This check gives the verdict on the tunnel, and the other watches must not add a second one
    // or move it as well.
    firstByte.cancel();
    deadLocation.cancel();
    result.result = "no_traffic";
    result.reason = "traffic_check";
    result.seconds += std::chrono::milliseconds(check.ms);
    manager_.reporter().reportConnectResult(result);
    // Lowering the tunnel cancels this task, and ends the check for those who look.
    tasks_.start(leaveSilentEntry(check, manager_.flow().connectGeneration()));
    co_return check;
}

Task<> TrafficWatch::leaveSilentEntry(TrafficCheck check, int generation)
{
    if (!isStillUp(generation))
        co_return;
    // The burst is asked first, because moveToNextEntry() already reconnects. If either says no,
    // the burst ends here.
    if (manager_.recovery().burstMayRetry() && co_await moveToNextEntry("traffic_check", check))
        co_return;
    manager_.recovery().endBurst();
    // During a switch of the location, endBurst() leaves the tunnel up, and the switch may yet be refused.
    isCheckingTraffic = false;
}

/// A failed check during which the network came back, or the application stood still, is made anew.
Task<TrafficCheck> TrafficWatch::raceTrafficCheck(Seconds limit)
{
    const auto minBytes = qint64(ClientPolicy::value("firstByteMinBytes"));
    bool wasOffline = false;
    const auto watching =
        NetworkMonitor::shared().isConnected.observe([&](bool isConnected) { wasOffline |= !isConnected; });
    while (true) {
        const auto begun = Clock::shared().now();
        const auto check = co_await awaitTrafficCheck(limit, minBytes, [this] { return tunnelTraffic(); });
        // The time since the start shows a standstill: with a limit of 5 s, a check that comes
        // back after 40 s was asleep for most of it, and its failure proves nothing.
        wasOffline |= Seconds(Clock::shared().now() - begun) > limit + 1s;
        // The exchange clears the note for the next round, so each repeat needs an interruption of
        // its own. Without a path a repeat couldn't succeed, and the failure is returned.
        if (check.ok || !std::exchange(wasOffline, false) || NetworkWait::hasNoPath() || co_await isCancelled())
            co_return check;
    }
}

void TrafficWatch::cancelTrafficCheck()
{
    // The entry has come up, and nothing is known against it yet.
    if (isCheckingTraffic && !trafficCheckTask_.isDone()) {
        // A disconnect by the person or a lost network has nothing to do with the entry, so its
        // step is repeated without the restriction to once.
        if (manager_.isManualDisconnect || manager_.recovery().network.deviceOffline())
            manager_.entries().repeatStep();
        else
            manager_.entries().repeatStepOnce();
    }
    // The cancelling comes after the test above, which needs to see the check still running.
    trafficCheckTask_.cancel();
    isCheckingTraffic = false;
}

Task<> TrafficWatch::trafficCheckEnded()
{
    co_await trafficCheckTask_.ended();
}

void TrafficWatch::forget()
{
    // Only the pending looks and the counts go; the inbound mark, the health monitoring and the
    // ping probe are left as they are.
    firstByte.cancel();
    deadLocation.cancel();
    health.forgetMoves();
    ping.forgetMuteTunnels();
}

Task<std::optional<TunnelTraffic>> TrafficWatch::tunnelTraffic()
{
    auto *connection = manager_.profile().connection();
    try {
        if (connection)
            co_return co_await connection->traffic();
    } catch (const TaskCancelled &) {
    }
    // No connection and a cancelled read both give nothing, and the caller decides what that
    // means: run() in FirstByteWatch takes zero, the byte race tries again.
    co_return std::nullopt;
}

Task<bool> TrafficWatch::carriesNothing()
{
    const auto mark = deadLocation.noTrafficInboundMark;
    // Without a mark the answer is false. With one, unreadable counts read as zero and so confirm
    // the silence.
    co_return mark && (co_await tunnelTraffic()).value_or(TunnelTraffic()).receivedBytes <= *mark;
}

bool TrafficWatch::usesEntriesBlock() const
{
    const auto &entries = manager_.entries();
    return entries.currentEntriesBlock() && !manager_.channel().isOnBundledServiceAccount() && entries.runningEntryId();
}

bool TrafficWatch::isStillUp(int generation) const
{
    // The status alone isn't enough: a tunnel raised anew during a wait is connected too, but
    // under another generation.
    return manager_.status.get() == VPNStatus::connected && manager_.flow().isUndisturbedSince(generation);
}

Task<std::optional<TrafficCheck>> TrafficWatch::checkTrafficThroughZuriru(QString reason)
{
    const int generation = manager_.flow().connectGeneration();
    // One check at a time: a second would measure the same tunnel, and its failure could call for
    // a second move.
    if (!usesEntriesBlock() || !isStillUp(generation) || isCheckingTraffic || liveZuriruCheckInFlight_)
        co_return std::nullopt;
    liveZuriruCheckInFlight_ = true;
    const auto check = co_await raceTrafficCheck(checkLimitOn(NetworkInfo::kind()));
    liveZuriruCheckInFlight_ = false;
    // The check takes seconds, in which the tunnel may have been replaced or the network lost. No
    // value means no verdict, and the callers then leave the tunnel alone.
    if (co_await isCancelled() || !isStillUp(generation) || !usesEntriesBlock() || NetworkWait::hasNoPath())
        co_return std::nullopt;
    if (check.ok)
        AppLogger::vpn.info("Traffic check (%s): %ld in %ld ms — tunnel carries", reason, check.status.value_or(0),
                            check.ms);
    else
        AppLogger::vpn.error("Traffic check (%s): no answer through the tunnel in %ld ms — next entry", reason,
                             check.ms);
    co_return check;
}

Task<bool> TrafficWatch::moveToNextEntry(QString reason, TrafficCheck check)
{
    auto &entries = manager_.entries();
    // When there is nothing to recover to, the tunnel stays up and false tells the caller to find
    // another way.
    if (!entries.recoverFromEntryDown(reason, check.fields()))
        co_return false;
    // The flag spans the whole reconnect, so that the fall of the old tunnel can be told from a
    // drop.
    entries.setEntrySwitchInFlight(true);
    co_await manager_.flow().reconnect(reason, {.cutWhy = "traffic_check"});
    entries.setEntrySwitchInFlight(false);
    co_return true;
}

void TrafficWatch::networkTypeChanged(NetworkInterface::Type type)
{
    if (!manager_.profile().isVPNManagerReady())
        return;
    auto &entries = manager_.entries();
    if (entries.entryWalk()) {
        AppLogger::vpn.info("Network changed — the entries walk starts over");
        // What the walk has learned about its entries belongs to the old network.
        entries.dropWalk();
    }
    manager_.recovery().network.networkChanged();
    manager_.recovery().drops.networkChanged();
    entries.scout.dropPreProbe();
    if (manager_.status.get() != VPNStatus::connected) {
        entries.scout.restartPreProbe("network");
        return;
    }
    AppLogger::vpn.info("Network changed to %s (TrustZuriru — framework handles reconnection)", displayName(type));
    if (!usesEntriesBlock())
        return;
    // Several changes in quick succession end in one check, counted from the last of them.
    networkChangeCheckTask_.cancel();
    networkChangeCheckTask_ = tasks_.start(checkAfterNetworkChange());
}

Task<> TrafficWatch::checkAfterNetworkChange()
{
    // The engine follows the change by itself, and gets the time for that.
    if (!co_await sleep(2s))
        co_return;
    co_await manager_.waitForStatus(VPNStatus::connected, 10s);
    if (co_await isCancelled())
        co_return;
    // The state is tested again inside, so it doesn't matter here if the wait above ran out
    // without a connection.
    const auto check = co_await checkTrafficThroughZuriru("network_change");
    const auto log = [](const QString &line) { AppLogger::vpn.info("network_change: %s", line); };
    // The budget is asked last, so that only a real failure uses up a reconnect.
    if (!check || check->ok || !ClientPolicy::takeServerReconnect(log))
        co_return;
    // The new network may not carry anything yet.
    manager_.entries().trial.isNetworkSilent = true;
    co_await moveToNextEntry("network_change", *check);
}
