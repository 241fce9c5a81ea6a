/*
 * Takes a second look at a tunnel that came up without its first bytes, and moves off its entry or
 * location if nothing answers. FirstByteWatch hands over the age of the attempt and the inbound
 * count. After a pause, check() drops the case if bytes have come or the probe is answered, and
 * otherwise goes on to moveOffDeadLocation(). That marks the running entry down and reconnects,
 * or, with no entry to blame, asks for another location. The move count outlives single tunnels,
 * until reset() or the end of its window.
 */
#include "TAVIONE/connection/traffic/DeadLocationCheck.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/traffic/TrafficWatch.h"
#include "TAVIONE/network/NetworkInfo.h"
#include "TAVIONE/network/RawReachability.h"

static constexpr auto window = 1800s;

/// Allows as many moves as there are ways to try, and one more.
static int moveLimit(const std::optional<VPNEntriesBlock> &block)
{
    if (!block)
        return 3;
    const auto &locations = VPNLocationService::shared();
    const auto ways = VPNEntries::attemptOrder(*block, {}, {}, false, false).size()
        + VPNEntries::h3AttemptOrder(*block, {}, {}).size()
        + VPNEntries::pickExtraCount(*block, locations.explicitSelection(), locations.hasSelectableExplicitChoice());
    // Two ways give 3 moves, five give 6, and twelve are held to 8.
    return std::clamp(int(ways) + 1, 3, 8);
}

static void track(const QString &result, const QJsonObject &context = NetworkInfo::facts())
{
    ClientEventQueue::shared().track({.event = "location_switch",
                                      .reason = VPNLocationService::shared().selectedGroup().get(),
                                      .state = "dead_location",
                                      .result = result,
                                      .context = context});
}

void DeadLocationCheck::schedule(Seconds attemptAge, quint64 receivedBytes)
{
    cancel();
    // The mark is set before the wait, so that carriesNothing() can use it while check() still
    // sleeps.
    noTrafficInboundMark = receivedBytes;
    // The wait counts from the start of the attempt: a value of 30 with an attempt 12 s old leaves
    // 18 s, and an attempt older than the value is checked without delay.
    const auto delay = std::max<Seconds>(0s, Seconds(ClientPolicy::value("deadLocationAfterSec")) - attemptAge);
    tasks_.start(check(delay, receivedBytes, manager_.flow().connectGeneration()));
}

void DeadLocationCheck::reset()
{
    switches_ = 0;
    noTrafficInboundMark.reset();
}

Task<> DeadLocationCheck::check(Seconds delay, quint64 baseline, int generation)
{
    auto &traffic = manager_.traffic();
    if (!co_await sleep(delay) || !traffic.isStillUp(generation) || manager_.channel().isOnBundledServiceAccount())
        co_return;
    // Unreadable counts prove nothing, so they lead on to the probe. The mark may stay when bytes
    // have come, since the count is then above it.
    if (const auto counts = co_await traffic.tunnelTraffic(); counts && counts->receivedBytes > baseline)
        co_return;
    if (co_await RawReachability::anyReachable(RawReachability::targets(), 8s)) {
        AppLogger::vpn.info("Dead location check: no user traffic, but the probe answered through the tunnel — alive, "
                            "not moving anyone");
        noTrafficInboundMark.reset();
        co_return;
    }
    // Without a network the silence says nothing of the location.
    if (!co_await isCancelled() && traffic.isStillUp(generation) && !NetworkWait::hasNoPath())
        co_await moveOffDeadLocation();
}

Task<> DeadLocationCheck::moveOffDeadLocation()
{
    auto &locations = VPNLocationService::shared();
    const auto selected = locations.selectedGroup().get();
    const auto name = locations.displayName(selected).value_or(selected.value_or(""));
    const auto now = Clock::shared().uptime();
    // With a limit of 3, moves at minutes 0, 5 and 10 use up the window: a case at minute 15 stays
    // put, and one at minute 31 opens a new window.
    if (now - windowStartedAt_ > window)
        switches_ = 0;

    const auto block = manager_.entries().currentEntriesBlock();
    if (const int limit = moveLimit(block); switches_ >= limit) {
        AppLogger::vpn.error("Dead location %s: %ld moves already in this window — staying put, another move will not "
                             "help either",
                             name, limit);
        track("limit_reached");
        co_return;
    }
    // Only the first move sets the start, so later ones don't stretch the window.
    if (switches_++ == 0)
        windowStartedAt_ = now;

    if (const auto entry = manager_.entries().runningEntryId(); block && entry) {
        manager_.entries().markDown(*entry);
        AppLogger::vpn.error("Dead entry %ld of %s: marked failed, raising on the next entry", *entry, name);
        auto context = NetworkInfo::facts();
        context["entryFailed"] = *entry;
        context["entriesV"] = block->v;
        track("next_entry", context);
        co_await manager_.flow().reconnect("dead_location");
        co_return;
    }
    AppLogger::vpn.error("Dead location %s: asking the server for a working one", name);
    track("auto_switch");
    co_await manager_.config().leaveDeadLocation();
}
