/*
 * Shows the window that explains the VPN permission, and holds up the connection code until the
 * person has dealt with it. The explainer of VPNManager calls presentGateAndWait(), which waits on
 * passed_; complete() finishes that promise, and closing the window fails it. While the permission
 * is missing and the window isn't open, tellIfMissing() shows a message in its place.
 */
#include "TAVIONE/permission/MacPermissionGateHost.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"

/// Before the sign-in there is nothing to connect with.
static void tryAgain()
{
    if (CurrentAccount::shared().isSignedIn())
        ConnectToggle::shared().connectAgain();
    else
        start(VPNManager::shared().ensureVPNConfiguration());
}

MacPermissionGateHost &MacPermissionGateHost::shared()
{
    return World::shared<MacPermissionGateHost>();
}

MacPermissionGateHost::MacPermissionGateHost()
{
    auto &vpn = VPNManager::shared();
    // Abandoning only closes the window; the wait then ends by way of windowClosed().
    vpn.explainer().install({.explain = [this] { return presentGateAndWait(); },
                             .abandon = [] { MacWindowManager::shared().close(MacWindowManager::Gate); }});
    connect(&MacWindowManager::shared(), &MacWindowManager::windowClosed, this, [this](MacWindowManager::Kind kind) {
        if (kind == MacWindowManager::Gate)
            windowClosed();
    });
    permission_ = vpn.requiresVPNPermission.observe([](bool) { tellIfMissing(); });
    activation_ = observe<AppDidBecomeActive>(tellIfMissing);
}

Task<> MacPermissionGateHost::presentGateAndWait()
{
    // The local copy shares its outcome with passed_, and stays usable if a later call puts a new
    // promise there.
    const Promise<> passed = passed_.emplace();
    // Cleared before the window opens, so that an earlier failure doesn't decide how closing this
    // one is taken.
    hasFailed = false;
    MacWindowManager::shared().showGateWindow();
    co_await passed;
}

void MacPermissionGateHost::complete()
{
    // The promise must be finished before the window closes, because windowClosed() would
    // otherwise fail it as a refusal.
    if (passed_)
        passed_->finish();
    FirstRunCoordinator::shared().closeFinished(MacWindowManager::Gate);
}

void MacPermissionGateHost::windowClosed()
{
    // After a failure, closing the window ends the wait as a cancellation. Without one, it means
    // that the person has refused the permission.
    if (passed_ && hasFailed)
        passed_->fail(TaskCancelled());
    else if (passed_)
        passed_->fail(VPNManagerError(VPNManagerError::permissionDenied));
    tellIfMissing();
}

void MacPermissionGateHost::tellIfMissing()
{
    constexpr auto key = "vpn_permission_required";
    auto &vpn = VPNManager::shared();
    if (!vpn.requiresVPNPermission)
        return MacFeedbackCenter::shared().withdraw(key);
    // An open gate window already deals with the permission, so no message is added beside it.
    if (MacWindowManager::shared().window(MacWindowManager::Gate))
        return;
    // Clearing the flag brings tellIfMissing() back through the observer, and that call withdraws
    // the message.
    const auto forget = [&vpn] { vpn.requiresVPNPermission = false; };
    MacFeedbackCenter::shared().show({.kind = SystemMessageKind::Error,
                                      .title = localized("vpn_permission_required_title"),
                                      .message = localized("vpn_permission_denied_message"),
                                      .primaryLabel = localized("retry"),
                                      .primaryAction = tryAgain,
                                      .showsClose = true},
                                     key, forget);
}
