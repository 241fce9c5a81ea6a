/*
 * Repairs the VPN in up to three steps: it raises the service channel, renews a missing sign-in,
 * and has the channel switch over to the personal configuration. Only a channel that was allowed
 * but did not come up ends the run as failed. A closed gate or a failed sign-in is logged, and the
 * run goes on.
 */
#include "TAVIONE/restricted/VPNRepairService.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/ServiceChannel.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/restricted/ServiceChannelGate.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

const QStringList &textsOf(VPNRepairService::RepairSource)
{
    static const QStringList texts{"auto", "settings", "configsFallback"};
    return texts;
}

static Task<bool> raiseChannel()
{
    auto &manager = VPNManager::shared();
    // Taken before the first wait, so that a change made while this task sleeps can be noticed.
    const int userOffCount = manager.userOffCount();
    // An active tunnel is taken down first and given two seconds to end before the channel
    // connects.
    if (manager.status->isActive()) {
        manager.disconnect(false);
        co_await sleep(2s);
    }
    // The count moved during the wait, so the repair gives up and doesn't connect against the
    // person's wish.
    if (manager.userOffCount() != userOffCount)
        co_return false;
    auto &controller = RestrictedAreaInitController::shared();
    co_await controller.runConnect(30, true, {RestrictedRegionReason::subscriptionRecovery});
    // The answer is not the last word: the person's own tunnel may be on its way in the channel's place.
    const bool isUp = co_await manager.waitForStatus(VPNStatus::connected, 30s);
    AnalyticsService::logRepairConnection(isUp ? "success" : "failed", false);
    if (!isUp) {
        // The controller hears of the outcome on both paths, as failed here and as succeeded
        // below.
        controller.authRetryFailed();
        co_return false;
    }
    co_await controller.authRetrySucceeded();
    co_await sleep(2s);
    co_return true;
}

Task<VPNRepairService::RepairOutcome> VPNRepairService::run(RepairSource source)
{
    AppLogger::vpn.info("Repair: asked for by %s", textOf(source));
    // Awaited before the gate is asked about the repair button.
    co_await ServiceChannelGate::allowsForSession();
    if (!ServiceChannelGate::allows(ServiceChannelGate::Purpose::repairButton)) {
        AppLogger::vpn.info("Repair: the gate keeps the service channel closed — going on without it");
        AnalyticsService::logRepairConnection("skipped_gate",
                                              VPNManager::shared().status.get() == VPNStatus::connected);
    } else if (!co_await raiseChannel()) {
        co_return RepairOutcome::failedToConnect;
    }

    // Comes after the channel is up, so that the sign-in can use it; stored user information makes
    // it needless.
    if (!KeychainHelper::shared().getUserInfo())
        co_await refreshAuth();
    // Reached without the channel as well, when the gate has kept it closed.
    co_await VPNManager::shared().channel().switchLiveZuriruToPersonal();
    co_return RepairOutcome::success;
}

Task<> VPNRepairService::refreshAuth()
{
    // Signing in silently would undo a sign-out that the person chose. The return is no error, and
    // run() still goes on to the switch.
    if (ServiceChannelGate::signedOutDeliberately()) {
        AppLogger::vpn.info("Repair: deliberate sign-out stands — refusing silent device re-auth");
        AnomalyReporter::report("silent_auth_refused_after_signout", {{"path", "vpn_repair"}});
        co_return;
    }
    try {
        // An exception ends here in the log, so run() continues even when there is still no user
        // information.
        co_await signInSilently();
    } catch (const std::exception &) {
        AppLogger::vpn.error("Repair: auth failed: %@", std::current_exception());
    }
}
