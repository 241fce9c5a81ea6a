/*
 * Follows the byte counts of a new tunnel until they reach the minimum, the time runs out or the
 * tunnel falls, and reports the verdict. run() polls through look() and then waits for the traffic
 * check after the connect, whose success can vouch for a quiet tunnel. A silent tunnel is handed
 * to DeadLocationCheck; a usable one clears that check's count and goes on to confirmEntry(). The
 * connect generation taken at the start tells a tunnel that fell by itself from one that was
 * replaced.
 */
#include "TAVIONE/connection/traffic/FirstByteWatch.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"

struct FirstByteWatch::Watch {
    /// The result as it was when the watch began.
    ConnectReporter::Result result;
    Seconds start = Clock::shared().uptime();
    // Traffic is the difference between the two, as the counters need not start at zero.
    TunnelTraffic base, last;

    Seconds age() const { return Clock::shared().uptime() - start; }
    qint64 inbound() const { return qint64(last.receivedBytes - base.receivedBytes); }
    qint64 outbound() const { return qint64(last.sentBytes - base.sentBytes); }
};

ConnectReporter::Result FirstByteWatch::resultFor(VPNManager &manager, std::optional<double> since)
{
    // Without a start time or a running automatic reconnect, the tunnel was raised from elsewhere
    // and is reported as "reestablish".
    const bool isOurs = since || manager.recovery().drops.isAutoReconnectInProgress;
    return {.host = AppliedNode::host(),
            .seconds = Clock::shared().ageOf(since).value_or(0s),
            .trigger = isOurs ? manager.reporter().connectTrigger() : "reestablish"};
}

void FirstByteWatch::start(std::optional<double> since)
{
    cancel();
    if (manager_.channel().isOnBundledServiceAccount())
        return;
    // The mark belongs to the tunnel before, and its count means nothing for this one.
    manager_.traffic().deadLocation.noTrafficInboundMark.reset();
    tasks_.start(run({resultFor(manager_, since)}, manager_.flow().connectGeneration()));
}

Task<> FirstByteWatch::run(Watch watch, int generation)
{
    const Seconds limit(ClientPolicy::value("firstByteTimeoutSec"));
    const auto minBytes = qint64(ClientPolicy::value("firstByteMinBytes"));
    watch.base = watch.last = (co_await manager_.traffic().tunnelTraffic()).value_or(TunnelTraffic());
    do {
        if (!co_await look(&watch)) {
            // A cancelled watch, a manual disconnect or a newer connect also ends the looks, but
            // none of them is a drop to report.
            if (!co_await isCancelled() && !manager_.isManualDisconnect
                && manager_.flow().isUndisturbedSince(generation))
                report(watch, "no_traffic", "dropped_early");
            co_return;
        }
    } while (watch.inbound() < minBytes && watch.age() < limit);

    // A failed traffic check reports its own verdict and cancels this watch, so waiting for it
    // here keeps a tunnel from getting two.
    co_await manager_.traffic().trafficCheckEnded();
    if (co_await isCancelled() || !isConnected())
        co_return;
    auto &deadLocation = manager_.traffic().deadLocation;
    if (watch.inbound() >= minBytes) {
        report(watch, "usable", {});
    } else if (isProvedByCheck()) {
        report(watch, "usable", {}, {{"trafficBy", "alive"}});
    } else {
        report(watch, "no_traffic", "no_first_byte");
        // The attempt's age includes the watch: up after 4 s and silent for 10 s makes 14 s, which
        // shortens the pause before the second look.
        deadLocation.schedule(watch.result.seconds + watch.age(), watch.last.receivedBytes);
        co_return;
    }
    deadLocation.reset();
    co_await confirmEntry(&watch);
}

/// Reads the counts after a pause. False when the watch is cancelled or the tunnel no longer up.
Task<bool> FirstByteWatch::look(Watch *watch)
{
    if (!co_await sleep(0.5s) || !isConnected())
        co_return false;
    if (const auto counts = co_await manager_.traffic().tunnelTraffic()) {
        // Counters that fell have started over. With a base of 5000 and a new count of 300, the
        // base becomes 300 and inbound() gives 0, not -4700.
        if (counts->receivedBytes < watch->base.receivedBytes || counts->sentBytes < watch->base.sentBytes)
            watch->base = *counts;
        watch->last = *counts;
    }
    co_return !co_await isCancelled();
}

Task<> FirstByteWatch::confirmEntry(Watch *watch)
{
    constexpr qint64 proof = 64 * 1024;
    while (watch->age() < 120s && co_await look(watch)) {
        // Both are needed: 65536 bytes within 5 s must still wait for the age of 20 s. An entry
        // that doesn't get there in 120 s is simply left unconfirmed.
        if (watch->inbound() >= proof && watch->age() >= 20s) {
            VPNEntries::shared().confirmGood(ZuriruEntryRecord::startedStep(),
                                             NetworkInfo::memoryLabel(NetworkInfo::kind()));
            co_return;
        }
    }
}

void FirstByteWatch::report(const Watch &watch, const QString &verdict, const std::optional<QString> &reason,
                            QJsonObject fields)
{
    fields["inBytes"] = watch.inbound();
    fields["outBytes"] = watch.outbound();
    auto result = watch.result;
    result.result = verdict;
    result.reason = reason;
    result.fields = fields;
    result.seconds += watch.age();
    manager_.reporter().reportConnectResult(result);
}

/// A tunnel may be alive and yet quiet.
bool FirstByteWatch::isProvedByCheck() const
{
    const auto &check = manager_.traffic().lastTrafficCheckFields;
    // A check proved by bytes has no "via" value, which therefore counts as true; only an explicit
    // false speaks against the tunnel.
    return check.value("trafficCheck") == "ok" && check.value("trafficViaZuriru").toBool(true);
}

bool FirstByteWatch::isConnected() const
{
    return manager_.status.get() == VPNStatus::connected;
}
