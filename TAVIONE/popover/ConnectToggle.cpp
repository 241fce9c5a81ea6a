/*
 * Turns presses of the switch into one running connect or a disconnect. toggleConnection picks the
 * direction, begin raises isConnectRunning_ and starts run around the connect, and run lowers the
 * flag at the end. The task's handle lies in VPNManager's uiConnectTask, through which switchOff
 * cancels it. While the flag is up, a status that is down reads as connecting, so both the view
 * and the next press treat the connect as under way.
 */
#include "TAVIONE/popover/ConnectToggle.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/location/LocationSwitchCoordinator.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/shell/SystemExtensionManager.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

namespace {

/// The second click of a double click doesn't switch on again.
constexpr auto restAfterSwitchOff = 0.5s;

// False only if the extension is still missing, its activation left an error and the press wasn't
// cancelled; only then is the card shown. A cancelled press also gets true, so the caller must
// check for cancellation itself.
Task<bool> hasExtension()
{
    auto &extension = SystemExtensionManager::shared();
    if (!extension.isInstalled)
        co_await extension.activateExtension();
    if (extension.isInstalled || !extension.error.get() || co_await isCancelled())
        co_return true;
    VPNManager::shared().setStatus(VPNStatus::disconnected);
    MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Notice,
                                      .title = localized("sysext_required_title"),
                                      .message = localized("sysext_required_message"),
                                      .primaryLabel = localized("close"),
                                      .showsClose = true},
                                     "sysext_required");
    co_return false;
}

// Shows at most one card for a failed connect. A refused permission always gets its card; other
// failures stay silent while recovery counts attempts or a sheet already explains the trouble.
// With connectAttemptNumber at 2, for example, a network error ends at the early return, but
// permissionDenied goes on.
void tellOfFailure(const std::exception_ptr &error)
{
    AppLogger::vpn.error("macOS connect failed: %@", error);
    auto &vpn = VPNManager::shared();
    const auto own = errorAs<VPNManagerError>(error);
    const bool isRefused = own && own->code == VPNManagerError::permissionDenied;
    const bool isRetried = vpn.recovery().burst.connectAttemptNumber > 0;
    const bool hasSheet = vpn.showConnectFailedSheet || vpn.showPersonalConfigSheet || vpn.deviceLimitBlock.get();
    if (!isRefused && (isRetried || hasSheet))
        return;

    // Only a disconnected status is turned into an error, so an error that already has its own
    // message keeps it. ConnectionModel::errorDetail recognises connectFailed and doesn't show it
    // as a reason.
    if (vpn.status.get() == VPNStatus::disconnected)
        vpn.setStatus({VPNStatus::error, ConnectToggle::connectFailed});
    auto &cards = MacFeedbackCenter::shared();
    if (isRefused) {
        cards.show({.kind = SystemMessageKind::Notice,
                    .title = localized("vpn_permission_required_title"),
                    .message = localized("vpn_permission_denied_message"),
                    .primaryLabel = localized("vpn_permission_grant_button"),
                    .primaryAction = [] { start(VPNManager::shared().ensureVPNConfiguration()); },
                    .showsClose = true},
                   // The gate's host says the same: one card is enough.
                   vpn.requiresVPNPermission ? "vpn_permission_required" : "vpn_permission_needed");
    } else {
        cards.show({.kind = SystemMessageKind::Error,
                    .title = localized("error"),
                    .message = localized("vpn_error_occurred"),
                    .primaryLabel = localized("close"),
                    .showsClose = true},
                   "connect_failed");
    }
}

/// A sign-out that overtakes the press ends its wish too.
Task<> connectFromPopover(AccountEpoch pressed = {})
{
    try {
        // Activating the extension can suspend for long, so cancellation and account are checked
        // after it, right before the connect.
        if (co_await hasExtension() && !co_await isCancelled() && pressed.isCurrent())
            co_await VPNManager::shared().connect({.profileSubscriptionUrl = selectedProfileURL()});
    } catch (const TaskCancelled &) {
    } catch (const std::exception &) {
        tellOfFailure(std::current_exception());
    }
}

// Unlike connectFromPopover, this neither activates the extension nor shows a card.
Task<> connectPlainly()
{
    try {
        co_await VPNManager::shared().connect({.profileSubscriptionUrl = selectedProfileURL()});
    } catch (const std::exception &) {
        // The status tells.
    }
}

} // namespace

ConnectToggle &ConnectToggle::shared()
{
    return World::shared<ConnectToggle>();
}

// Only a status that is down is replaced; any other passes through even while a connect runs.
VPNStatus ConnectToggle::status() const
{
    const VPNStatus &status = VPNManager::shared().status;
    return isConnectRunning_ && status.isDown() ? VPNStatus::connecting : status;
}

VPNStatus ConnectToggle::displayStatus() const
{
    const auto status = VPNManager::shared().displayStatus();
    return isConnectRunning_ && status.isDown() ? VPNStatus::connecting : status;
}

void ConnectToggle::toggleConnection()
{
    // Every press within the rest is ignored. Switched off at uptime 100.0, a press at 100.3 does
    // nothing, and one at 100.5 counts again.
    const bool isResting = switchedOffAt_ && Clock::shared().uptime() - *switchedOffAt_ < restAfterSwitchOff;
    if (isResting || LocationSwitchCoordinator::shared().isSwitching())
        return;
    // Either status is enough to switch off: between two attempts the manager's own may be down
    // while the displayed one is still active, and a press then means to end, not to begin.
    if (status().isActive() || displayStatus().isActive())
        switchOff();
    else if (status().isDown())
        begin(connectFromPopover());
}

void ConnectToggle::connectAgain()
{
    if (!isConnectRunning_)
        begin(connectPlainly());
}

void ConnectToggle::begin(Task<> connect)
{
    // Raised before the task starts, since run lowers it when the connect is over.
    isConnectRunning_ = true;
    VPNManager::shared().uiConnectTask = tasks_.start(run(connect));
}

Task<> ConnectToggle::run(Task<> connect)
{
    // A press cancelled before its task gets going doesn't wait for its connect at all.
    if (!co_await isCancelled())
        co_await connect;
    // Once cancelled, all this belongs to the next press.
    if (co_await isCancelled())
        co_return;
    isConnectRunning_ = false;
    VPNManager::shared().uiConnectTask = {};
}

void ConnectToggle::switchOff()
{
    auto &vpn = VPNManager::shared();
    switchedOffAt_ = Clock::shared().uptime();
    // Lowered here because a cancelled run leaves the flag alone.
    isConnectRunning_ = false;
    // The handle is taken out before the cancel, so the manager no longer holds a task that is
    // ending.
    std::exchange(vpn.uiConnectTask, {}).cancel();
    // Between two attempts, and in a short drop, there is no tunnel but still a wish to end.
    if (vpn.status->isActive() || vpn.displayStatus().isActive())
        vpn.disconnect(true);
}
