/*
 * Samples the tunnel engine's traffic counters twice a second from construction on, and judges
 * them in two phases. Until enough bytes have come in, a tick can record the tunnel as usable or,
 * at the timeout, record that there was no traffic and end the sampling. After a usable verdict
 * the same timer goes on, now to decide whether the entry is confirmed as good. Amounts are
 * differences from a baseline, so each judgement relies on the sample taken just before it.
 */
#include "ZuriruExt/watch/ZuriruFirstByteWatcher.h"

#include "Platform/tunnel/TunnelEngine.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ZuriruConnectResult.h"
#include "TAVICore/tunnel/ZuriruEntryRecord.h"
#include "ZuriruExt/provider/TunnelLog.h"

// The timer is the last member, so the baseline and the times its callback reads are set before it
// exists, and it is destroyed before them.
ZuriruFirstByteWatcher::ZuriruFirstByteWatcher(QString host, Seconds startedUptime)
    : host_(std::move(host)),
      startedUptime_(startedUptime),
      armedUptime_(Clock::shared().uptime()),
      timeout_(ClientPolicy::value("firstByteTimeoutSec")),
      baseline_(TunnelEngine::shared().traffic()),
      timer_(Clock::shared().every(0.5s, [this] { sample(); }))
{
    tunnelLog("First-byte watcher armed (timeout %ds, baseline %d B)", int(timeout_.count()), baseline_.receivedBytes);
}

void ZuriruFirstByteWatcher::sample()
{
    last_ = TunnelEngine::shared().traffic();
    // A counter below the baseline has started again, so the sample becomes the new baseline and
    // this tick judges nothing. With a baseline of 1000 B and a sample of 400 B, a later 900 B
    // counts as 500 B received.
    if (last_.receivedBytes < baseline_.receivedBytes || last_.sentBytes < baseline_.sentBytes)
        baseline_ = last_;
    else if (isUsable_)
        judgeEntry();
    else
        judgeFirstBytes();
}

void ZuriruFirstByteWatcher::judgeFirstBytes()
{
    const Seconds now = Clock::shared().uptime();
    const auto minimum = qint64(ClientPolicy::value("firstByteMinBytes"));
    // Bytes are tested before the timeout, so enough of them on the very tick that reaches the
    // deadline still make the tunnel usable. The deadline runs from arming, but the recorded
    // seconds run from the start.
    if (received() >= minimum) {
        isUsable_ = true;
        record(ZuriruConnectResult::usable, std::nullopt);
        ClientPolicy::resetReplacementChain();
        tunnelLog("First byte through the tunnel after %.1fs", (now - startedUptime_).count());
    } else if (now - armedUptime_ >= timeout_) {
        timer_.stop();
        record(ZuriruConnectResult::noTraffic, "no_first_byte");
        tunnelLog("Zuriru is up but carried under %d B — recorded as no_traffic", minimum);
    }
}

void ZuriruFirstByteWatcher::judgeEntry()
{
    constexpr qint64 goodBytes = 65536;
    constexpr auto goodAfter = 20s;
    constexpr auto patience = 120s;
    const Seconds age = Clock::shared().uptime() - armedUptime_;
    // Both conditions must hold: 70000 B after 12s are confirmed only by a tick at 20s or later.
    if (received() >= goodBytes && age >= goodAfter) {
        timer_.stop();
        VPNEntries::shared().confirmGood(ZuriruEntryRecord::startedStep(), std::nullopt);
        tunnelLog("Entry confirmed good: %d B in %ds", received(), int(age.count()));
    } else if (age >= patience) {
        // Running out of patience leaves the entry unconfirmed, and the usable verdict stands.
        timer_.stop();
    }
}

void ZuriruFirstByteWatcher::record(const QString &result, const std::optional<QString> &reason) const
{
    const ZuriruConnectResult verdict{.result = result,
                                      .reason = reason,
                                      .at = Clock::shared().now(),
                                      .host = host_,
                                      .seconds = (Clock::shared().uptime() - startedUptime_).count(),
                                      .inBytes = received(),
                                      .outBytes = qint64(last_.sentBytes - baseline_.sentBytes),
                                      .entry = ZuriruEntryRecord::lastEntry()};
    verdict.store();
}
