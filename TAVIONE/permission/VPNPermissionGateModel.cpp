/*
 * Runs the permission request behind the gate's button and turns its outcome into a completed gate
 * or a problem text. A press starts the request once and arms a timer that frees the button; the
 * request stops that timer when the answer comes. isRequesting_ guards the request itself, while
 * asking_ only tells the view that the button is waiting, so the two can differ after a timeout.
 */
#include "TAVIONE/permission/VPNPermissionGateModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/connection/ConnectFailureText.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/permission/MacPermissionGateHost.h"
#include "TAVIONE/shell/SystemExtensionManager.h"

// A VPNError decides by its own kind; without one, any VPNManagerError counts as a refusal and
// other exceptions don't.
static bool isRefusal(const std::exception_ptr &failure)
{
    const auto system = errorAs<VPNError>(failure);
    return system ? system->isPermissionFailure() : errorAs<VPNManagerError>(failure).has_value();
}

/// Null when the profile is made. The answer counts also when the window has been closed meanwhile.
static Task<std::exception_ptr> askForProfile()
{
    auto &vpn = VPNManager::shared();
    std::exception_ptr failure;
    vpn.explainer().explainerAccepted = true;
    try {
        co_await vpn.profile().requireProfile();
    } catch (const std::exception &) {
        failure = std::current_exception();
    }
    // Stays set only if the profile was made; any failure takes it back, refusal or not.
    vpn.explainer().explainerAccepted = !failure;
    if (!failure || isRefusal(failure))
        vpn.reportPermissionEvent(!failure, "gate_sheet");
    co_return failure;
}

VPNPermissionGateModel::VPNPermissionGateModel()
{
    Telemetry::screen("permissions_gate");
}

void VPNPermissionGateModel::agree()
{
    setAsking(true);
    patience_ = Clock::shared().after(20s, [this] {
        ClientEventQueue::shared().track({.event = "permissions_gate_done", .result = "timeout"});
        setAsking(false);
    });
    // A press after the timeout finds true here, so it only arms the timer again and waits for the
    // running request.
    if (!std::exchange(isRequesting_, true))
        tasks_.start(request());
}

Task<> VPNPermissionGateModel::request()
{
    const auto failure = co_await start(askForProfile());
    // Stopped before the steps below, which may outlast the twenty seconds and would otherwise be
    // tracked as a timeout.
    patience_.stop();
    if (!failure) {
        co_await HostedManager::shared().requestNotificationPermission("gate");
        ClientEventQueue::shared().track({.event = "permissions_gate_done", .state = "vpn_ok"});
        co_return MacPermissionGateHost::shared().complete();
    }
    MacPermissionGateHost::shared().hasFailed = !isRefusal(failure);
    auto &service = SystemExtensionManager::shared();
    co_await service.activateExtension();
    // A missing extension outranks the profile's failure, whatever that was.
    if (!service.isInstalled)
        problem_ = localized("sysext_required_message");
    else
        problem_ = isRefusal(failure) ? localized("vpn_gate_denied") : connectFailureText(failure);
    isRequesting_ = false;
    setAsking(false);
}

void VPNPermissionGateModel::setAsking(bool asking)
{
    asking_ = asking;
    Q_EMIT changed();
}
