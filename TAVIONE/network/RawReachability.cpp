/*
 * Finds out whether hosts accept TCP connections, by racing one handshake for each target.
 * anyReachable() starts the probes and waits on a promise that they share, and measureTCPPing()
 * makes the single handshake.
 */
#include "TAVIONE/network/RawReachability.h"

#include "Platform/tasks/Timing.h"
#include "Platform/tls/Connection.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/tunnel/ZuriruRequests.h"

QList<RawReachability::Target> RawReachability::targets()
{
    QList<Target> targets{{BrandInfo::apiHost()}, {BrandConfig::current().websiteURL.host(QUrl::FullyEncoded)}};
    const Target direct{ZuriruTransport::directIP()};
    if (!direct.host.isEmpty() && !targets.contains(direct))
        targets << direct;
    for (const auto &resolver : publicResolvers)
        targets << Target{resolver};
    return targets;
}

Task<bool> RawReachability::anyReachable(QList<Target> targets, Seconds timeout, Route route)
{
    // With no probe to finish the promise, the wait below would have no end.
    if (targets.isEmpty())
        co_return false;
    const Promise<bool> answer;
    // The probes hold this by reference, so it is declared before their owner and outlives them.
    qsizetype open = targets.size();
    TaskOwner probes(co_await runningTask());
    for (const auto &target : targets) {
        probes.start([=, &open]() -> Task<> {
            // A handshake under a millisecond gives 0, which is a success too. One success answers
            // at once; of three failures, only the third brings the count to 0 and answers false.
            const bool connects = co_await measureTCPPing(target.host, target.port, timeout, route) >= 0;
            if (connects || --open == 0)
                answer.finish(connects);
        });
    }
    co_return (co_await answer.unlessCancelled()).value_or(false);
}

Task<int> measureTCPPing(QString host, quint16 port, Seconds timeout, Route route)
{
    const auto start = Clock::shared().uptime();
    try {
        co_await withTimeout(timeout, Connection::open(host, port, {}, route));
    } catch (...) {
        co_return -1;
    }
    co_return int((Clock::shared().uptime() - start) / 1ms);
}
