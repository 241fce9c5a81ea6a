/*
 * Repairs a connection in steps: find a way to the service, sign in again if the user info is
 * missing, then move from the service channel to the person's own tunnel. run lets callers share
 * one running repair, and repairOrReturn wraps repair so that a VPN that was off goes off again
 * after a failure. Within repair, the gate first tries the personal tunnel and then decides
 * between raiseChannel and findWayWithoutChannel. The switch-off count and the account epoch are
 * taken before the waits and compared after them.
 */
#include "TAVIONE/connection/restricted/VPNRepairService.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/EnumTexts.h"
#include "Platform/values/Until.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/DesiredState.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/AuthPreflight.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

const QStringList &textsOf(VPNRepairService::RepairSource)
{
    static const QStringList texts{"auto", "settings", "configsFallback"};
    return texts;
}

static Task<bool> raiseChannel()
{
    auto &controller = RestrictedAreaInitController::shared();
    // The person's own tunnel may be on its way in the channel's place.
    const bool isUp = co_await controller.runConnect(30, true, {RestrictedRegionReason::subscriptionRecovery})
        && co_await VPNManager::shared().waitForStatus(VPNStatus::connected, 30s);
    AnalyticsService::logRepairConnection(isUp ? "success" : "failed", false);
    // Also reached when runConnect said yes but the status didn't hold. The controller is then in
    // retryingAuth and has to be told, or its next runConnect would answer true without
    // connecting.
    if (!isUp) {
        controller.authRetryFailed();
        co_return false;
    }
    co_await controller.authRetrySucceeded();
    co_await sleep(2s);
    co_return true;
}

/// Whether there is a tunnel, or a service that answers without one.
static Task<bool> findWayWithoutChannel()
{
    const auto &manager = VPNManager::shared();
    AppLogger::vpn.info("Repair: the gate keeps the service channel closed — going on without it");
    const bool isConnected = manager.status.get() == VPNStatus::connected;
    AnalyticsService::logRepairConnection("skipped_gate", isConnected);
    // A connected tunnel is taken as it is, without asking the service; only without one does the
    // preflight get its ten seconds.
    if (isConnected || co_await AuthPreflight::waitUntilReady(10s, 0s) == ReachabilityVerdict::reachable)
        co_return true;
    AppLogger::vpn.error("Repair: neither a tunnel nor the service is within reach");
    co_return false;
}

/// Moves to the person's own tunnel. False when no configuration has come, or that tunnel doesn't rise.
static Task<bool> leaveChannel()
{
    auto &manager = VPNManager::shared();
    co_await manager.channel().switchLiveZuriruToPersonal();
    // Connected alone doesn't count while the traffic check is still running.
    const auto isUp = [&] { return manager.status.get() == VPNStatus::connected && !manager.isCheckingTraffic(); };
    // Ends the wait on failure as well as success: when the connect has given up, the VPN is
    // switched off or an error shows, there is no point in sitting out the 90 s.
    const auto isDecided = [&](const VPNStatus &shown) {
        return isUp() || manager.connectGaveUp || manager.isSwitchedOff() || shown == VPNStatus::error;
    };
    try {
        co_await withTimeout(90s, until(manager.effectiveStatus, isDecided));
    } catch (const TimedOut &) {
    }
    // Asked afresh, since the wait also ends on failure or timeout. A tunnel that is up but still
    // the service channel means that the move didn't happen.
    co_return isUp() && !manager.isOnServiceChannel();
}

static Task<VPNRepairService::RepairOutcome> repair()
{
    using enum VPNRepairService::RepairOutcome;
    const auto &manager = VPNManager::shared();
    const int userOffCount = manager.userOffCount();
    const AccountEpoch asked;
    // The answer isn't needed, only the effect: either the personal tunnel is up, or the gate has
    // noted its failure, which the allows() below reads.
    co_await ServiceChannelGate::allowsForSession();
    // The person may have switched off or changed accounts during that attempt; raising a channel
    // now would go against them.
    if (manager.userOffCount() != userOffCount || !asked.isCurrent())
        co_return failedToConnect;
    const bool raisesChannel = ServiceChannelGate::allows(ServiceChannelGate::Purpose::repairButton);
    if (!co_await (raisesChannel ? raiseChannel() : findWayWithoutChannel()))
        co_return failedToConnect;
    // Even when this repair raised no channel, the tunnel in use may be one from before, and it
    // has to be left just the same.
    const bool isOnChannel = raisesChannel || (manager.status->isActive() && manager.isOnServiceChannel());
    // Stands after the way has been found, because signing in needs the service, and before
    // leaveChannel, which needs a configuration to move to.
    if (!KeychainHelper::shared().getUserInfo())
        co_await VPNRepairService::refreshAuth();
    // Reads as (not on the channel, or left it) ? success : failure, so leaveChannel runs only
    // when there is a channel to leave.
    co_return !isOnChannel || co_await leaveChannel() ? success : failedToConnect;
}

/// Leaves the VPN off for whoever had it off, when that was in vain: attempts on their own tunnel may still be to come.
/// Who has switched on in the widget meanwhile wants those.
static Task<VPNRepairService::RepairOutcome> repairOrReturn()
{
    const auto &manager = VPNManager::shared();
    // Noted before repair() changes the state it is read from.
    const bool wasOff = manager.isSwitchedOff() || manager.recovery().isIdle();
    const int userOffCount = manager.userOffCount();
    const AccountEpoch asked;
    bool isSwitchedOn = false;
    // Listens for as long as this function runs. The flag only ever goes from false to true, so a
    // later reload doesn't undo a switch-on from the widget.
    const WidgetReloads widget(
        [&] { isSwitchedOn |= DesiredState::get() == true && DesiredState::setter() == "widget"; });
    const auto outcome = co_await repair();
    // If the VPN was off and the channel rose but no configuration came, the tunnel is lowered. If
    // the person switched off meanwhile, the count differs and nothing more is touched; the same
    // goes for a new account or a tunnel that is connected after all.
    if (wasOff && !isSwitchedOn && outcome == VPNRepairService::RepairOutcome::failedToConnect
        && manager.status.get() != VPNStatus::connected && manager.userOffCount() == userOffCount
        && asked.isCurrent()) {
        co_await RestrictedAreaBootstrap::lowerTunnel();
        // Another may have been chosen while the channel was on its way.
        manager.entries().followChosenSource();
    }
    co_return outcome;
}

Task<VPNRepairService::RepairOutcome> VPNRepairService::run(RepairSource source)
{
    // A local type gives the shared task a slot of its own in World.
    struct Latest {
        Task<RepairOutcome> task;
    };
    AppLogger::vpn.info("Repair: asked for by %s", textOf(source));
    auto &latest = World::shared<Latest>().task;
    // A call during a running repair gets that one's outcome, whatever its own source; only the
    // log names the second source.
    if (!latest.isRunning())
        latest = start(repairOrReturn());
    // A copy, since a later call may replace the shared task before this one resumes.
    const auto joined = latest;
    co_return co_await joined;
}

Task<> VPNRepairService::refreshAuth()
{
    // A silent sign-in here would undo the person's own sign-out, so it is refused and reported.
    if (ServiceChannelGate::signedOutDeliberately()) {
        AppLogger::vpn.info("Repair: deliberate sign-out stands — refusing silent device re-auth");
        AnomalyReporter::report("silent_auth_refused_after_signout", {{"path", "vpn_repair"}});
        co_return;
    }
    try {
        co_await signInSilently();
    } catch (const std::exception &) {
        // Not passed on: repair() continues, and its outcome depends on the tunnel.
        AppLogger::vpn.error("Repair: auth failed: %@", std::current_exception());
    }
}
