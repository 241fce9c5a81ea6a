#include "ZuriruExt/assignment/DirectReturnWatch.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"

namespace {

constexpr auto verifyAtKey = "vpnDirectReturnVerifyAt";
constexpr auto tooOldToJudge = 300s;
constexpr auto verdictWait = 90s;
constexpr Seconds pauseLength = 30min;

/// Whether the tunnel has carried traffic by the verdict of a start since that moment; silence counts against it.
Task<bool> carriesTraffic(double since)
{
    const auto deadline = Clock::shared().uptime() + verdictWait;
    while (true) {
        const auto last = ZuriruConnectResult::last();
        const auto result = last && last->at >= since ? last->result : QString();
        if (result == ZuriruConnectResult::usable)
            co_return true;
        if (result == ZuriruConnectResult::noTraffic || Clock::shared().uptime() >= deadline)
            co_return false;
        co_await sleep(5s);
    }
}

bool isOnRelay()
{
    const auto block = VPNEntries::shared().current();
    const auto entry = ZuriruEntryRecord::lastEntry();
    return block && entry && block->relay(entry->address);
}

} // namespace

DirectReturnWatch::DirectReturnWatch(AssignmentHooks hooks) : hooks_(std::move(hooks))
{
    const double since = AppGroup::defaults().get(verifyAtKey, 0.0);
    if (Seconds(Clock::shared().now() - since) < tooOldToJudge)
        tasks_.start(verify(since));
    else if (since > 0)
        AppGroup::defaults().remove(verifyAtKey);
}

Task<> DirectReturnWatch::verify(double since)
{
    if (!co_await carriesTraffic(since)) {
        pause("direct entry carried no traffic — back to the relay");
        if (OnDemandArmed::stored() == true) {
            PlannedTeardown::mark();
            hooks_.cancel();
        }
    } else if (isOnRelay()) {
        pause("raised on the relay again, not on the direct entry");
    } else {
        AppGroup::defaults().remove(verifyAtKey);
        hooks_.log("DirectReturn: direct entry carries traffic — staying on it");
    }
}

void DirectReturnWatch::pause(const QString &reason) const
{
    AppGroup::defaults().set("vpnDirectReturnPausedUntil", Clock::shared().now() + pauseLength.count());
    AppGroup::defaults().remove(verifyAtKey);
    hooks_.log("DirectReturn: " + reason + " — direct checks paused for 30 min");
}
