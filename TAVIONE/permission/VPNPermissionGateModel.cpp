#include "TAVIONE/permission/VPNPermissionGateModel.h"

#include "Platform/texts/Texts.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/permission/MacPermissionGateHost.h"
#include "TAVIONE/shell/SystemExtensionManager.h"

/// The answer counts also when the window has been closed meanwhile.
static Task<bool> askForProfile()
{
    auto &vpn = VPNManager::shared();
    vpn.explainer().explainerAccepted = true;
    const bool granted = co_await vpn.createVPNConfiguration();
    vpn.explainer().explainerAccepted = granted;
    vpn.reportPermissionEvent(granted, "gate_sheet");
    co_return granted;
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
    if (!std::exchange(isRequesting_, true))
        tasks_.start(request());
}

Task<> VPNPermissionGateModel::request()
{
    const bool granted = co_await start(askForProfile());
    patience_.stop();
    if (granted) {
        co_await HostedManager::shared().requestNotificationPermission("gate");
        ClientEventQueue::shared().track({.event = "permissions_gate_done", .state = "vpn_ok"});
        co_return MacPermissionGateHost::shared().complete();
    }
    auto &service = SystemExtensionManager::shared();
    co_await service.activateExtension();
    problem_ = service.isInstalled ? localized("vpn_gate_denied") : localized("sysext_required_message");
    isRequesting_ = false;
    setAsking(false);
}

void VPNPermissionGateModel::setAsking(bool asking)
{
    asking_ = asking;
    Q_EMIT changed();
}
