/*
 * Looks for a way to the service in a fixed order: the hosts directly, then the session's gate,
 * and last the service channel, raised through RestrictedAreaInitController. A cancellation is
 * thrown as TaskCancelled and not returned as a verdict, so that it can't be taken for a service
 * out of reach. A host that answers is also recorded as the winner in APIHosts.
 */
#include "TAVIONE/connection/restricted/AuthPreflight.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/telemetry/StageReporter.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"

static Task<bool> raiseChannel()
{
    auto &controller = RestrictedAreaInitController::shared();
    if (auto &wait = AuthWaitProgress::shared(); wait.state().active)
        wait.advance(AuthWaitProgress::Stage::bypass);
    if (co_await controller.runConnect(30, true, {RestrictedRegionReason::authBootstrap}, false)) {
        co_await controller.authRetrySucceeded();
        co_return true;
    }
    controller.authRetryFailed();
    controller.clearFailure();
    // A dismissal by the person must leave as a cancellation, or prepare() would turn it into
    // Verdict::neither.
    if (controller.userDismissedThisCycle() || co_await isCancelled())
        throw TaskCancelled();
    co_return false;
}

Task<AuthPreflight::Verdict> AuthPreflight::prepare()
{
    StageReporter::shared().report("start");
    auto &manager = VPNManager::shared();
    if (!co_await manager.profile().explainer.awaitExplainer())
        throw TaskCancelled();
    const auto direct = co_await waitUntilReady(APIHosts::raceCeiling, 1.5s);
    if (co_await isCancelled())
        throw TaskCancelled();
    if (direct == ReachabilityVerdict::noNetwork)
        co_return Verdict::noNetwork;
    if (direct == ReachabilityVerdict::reachable || co_await ServiceChannelGate::allowsForSession())
        co_return Verdict::ready;
    // The cancellation may have come while the gate was being asked, and no channel should be
    // raised after it.
    if (co_await isCancelled())
        throw TaskCancelled();
    const bool isReady = ServiceChannelGate::allows(ServiceChannelGate::Purpose::signIn) && co_await raiseChannel();
    co_return isReady ? Verdict::ready : Verdict::neither;
}

Task<ReachabilityVerdict> AuthPreflight::waitUntilReady(Seconds timeout, Seconds settle)
{
    constexpr auto pause = 0.2s;
    const auto start = Clock::shared().uptime();
    const auto elapsed = [start] { return Clock::shared().uptime() - start; };
    const auto hasNetwork = [] { return Network::shared().path->isSatisfied(); };
    auto &hosts = APIHosts::shared();
    // The body runs at least once, even with no time to spare. `settle` counts from the start and
    // not from the loss of the network: with 1.5 s, a device offline from the outset is asked
    // about every 0.2 s until then, but one that loses its network at 3 s ends the wait at the
    // next check.
    do {
        if (!hasNetwork()) {
            if (elapsed() >= settle)
                break;
        } else if (const auto live = co_await hosts.findLive(timeout - elapsed())) {
            hosts.setWinner(*live);
            co_return ReachabilityVerdict::reachable;
        }
    } while (elapsed() + pause < timeout && co_await sleep(pause));
    // The network is looked at afresh, so the verdict tells how things stand at the end of the
    // wait.
    co_return hasNetwork() ? ReachabilityVerdict::unreachable : ReachabilityVerdict::noNetwork;
}
