/*
 * Every 30 seconds a timer starts a check of the next resolver in a fixed rotation, using the two
 * probes handed in as hooks. A good check clears the failures of this run and the stored count of
 * rebuilds; a failed one adds its target, and the third in a row is a stall. A stall is written to
 * the app group's defaults, which outlive the run, and then the tunnel is cancelled. The stored
 * count decides whether that cancel is meant to bring a rebuild or comes with giving up.
 */
#include "ZuriruExt/watch/ZuriruLivenessMonitor.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/tunnel/LivenessGiveUp.h"
#include "ZuriruExt/provider/TunnelLog.h"

namespace {

constexpr std::array livenessTargets{"8.8.8.8", "9.9.9.9", "208.67.222.222", "1.1.1.1"};
constexpr auto interval = 30s;
// Applies to each probe separately, so the two of one check take about 16s at most and end before
// the next tick at 30s.
constexpr auto probeTimeout = 8s;
constexpr int failuresOfAStall = 3;

/// Spans the runs of the tunnel: only a good check clears it.
constexpr auto rebuildsKey = "vpnLivenessRebuilds";

Task<bool> inTime(Task<bool> probe)
{
    try {
        co_return co_await withTimeout(probeTimeout, probe);
    } catch (const TimedOut &) {
        co_return false;
    }
}

void countFalseAlarm(const QString &target)
{
    tunnelLog("Liveness: %s closed outside the tunnel but answered through it — not a failure", target);
    AppGroup::defaults().update<QVariantMap>("vpnLivenessFalseAlarms", [&](const auto &stored) {
        auto counts = stored.value_or(QVariantMap());
        counts[target] = counts[target].toLongLong() + 1;
        return counts;
    });
}

/// Gives the number of stalls since the last good check.
int recordStall(const QStringList &failedTargets)
{
    auto &suite = AppGroup::defaults();
    // One transaction keeps the count and the details of the stall together.
    return suite.transaction([&] {
        suite.set("vpnZuriruStalledAt", Clock::shared().now());
        suite.set("vpnZuriruStalledProtocol", "trusttunnel");
        suite.set("vpnZuriruStalledTargets", failedTargets);
        const int rebuilds = suite.get(rebuildsKey, 0) + 1;
        suite.set(rebuildsKey, rebuilds);
        return rebuilds;
    });
}

} // namespace

ZuriruLivenessMonitor::ZuriruLivenessMonitor(bool isServiceChannel, Hooks hooks)
    : isServiceChannel_(isServiceChannel), hooks_(std::move(hooks))
{
}

// Only the failures are reset. The place in the rotation is kept, so a restart goes on with the
// next resolver.
void ZuriruLivenessMonitor::start()
{
    failedTargets_.clear();
    timer_ = Clock::shared().every(interval, [this] {
        if (deviceHasNetwork_)
            tasks_.start(check(livenessTargets[nextHost_++ % livenessTargets.size()]));
    });
    tunnelLog("Liveness monitor started (probe every 30s, cancel after 3 failures)");
}

void ZuriruLivenessMonitor::stop()
{
    timer_.stop();
    tasks_.endAll();
}

void ZuriruLivenessMonitor::setDeviceHasNetwork(bool hasNetwork)
{
    deviceHasNetwork_ = hasNetwork;
    // Ends checks under way, so that probes cut off by the loss of the network aren't counted as
    // failures of the tunnel.
    if (!hasNetwork)
        tasks_.endAll();
}

Task<> ZuriruLivenessMonitor::check(QString target)
{
    // The outside probe alone settles a check only for the service channel, and only when it
    // succeeds. Otherwise the answer through the tunnel decides, and a closed outside route merely
    // adds to the false alarms.
    const bool isOpenOutside = co_await inTime(hooks_.probeOutsideZuriru(target));
    // The routes of the service channel may leave the resolvers out.
    if (isOpenOutside && isServiceChannel_)
        co_return noteGood();
    if (!co_await inTime(hooks_.askThroughZuriru(target)))
        co_return noteFailure(target);
    if (!isOpenOutside)
        countFalseAlarm(target);
    noteGood();
}

void ZuriruLivenessMonitor::noteGood()
{
    if (!failedTargets_.isEmpty())
        tunnelLog("Liveness recovered after %d failure(s)", failedTargets_.size());
    failedTargets_.clear();
    AppGroup::defaults().remove(rebuildsKey);
}

void ZuriruLivenessMonitor::noteFailure(const QString &target)
{
    failedTargets_ << target;
    tunnelLog("Liveness probe failed (%d/%d, last target %s)", failedTargets_.size(), failuresOfAStall, target);
    // Equality lets the stall run once per run of failures, on the third.
    if (failedTargets_.size() == failuresOfAStall)
        stall();
}

void ZuriruLivenessMonitor::stall()
{
    // Only the timer is stopped, since this runs inside a check that the task owner holds.
    timer_.stop();
    const int rebuilds = recordStall(failedTargets_);
    const int limit = ClientPolicy::count("livenessRebuildsMax");
    // With a limit of 3, the first and second stall without a good check between them cancel for a
    // rebuild, and the third gives up. A limit of 1 or less gives up at once.
    if (rebuilds < limit) {
        tunnelLog("Zuriru is up but carries nothing — cancelling so the system rebuilds it (%d/%d)", rebuilds, limit);
        return hooks_.cancel();
    }
    if (!isServiceChannel_) {
        DesiredState::set(false, "monitor_carried_nothing");
        LivenessGiveUp::askToDisarm();
    }
    // The giving up is noted before the cancel, which comes last on both paths.
    LivenessGiveUp::note();
    tunnelLog("Zuriru carried nothing through %d rebuilds — stopping. The person decides when to try again.", rebuilds);
    hooks_.cancel();
}
