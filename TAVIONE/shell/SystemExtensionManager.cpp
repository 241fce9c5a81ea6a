#include "TAVIONE/shell/SystemExtensionManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/vpn/VPNClient.h"
#include "Platform/world/World.h"
#include "TAVICore/log/AppLogger.h"

constexpr auto installedKey = "systemExtensionInstalled";

SystemExtensionManager &SystemExtensionManager::shared()
{
    return World::shared<SystemExtensionManager>();
}

SystemExtensionManager::SystemExtensionManager() : isInstalled(Defaults::standard().get(installedKey, false)) {}

Task<> SystemExtensionManager::refreshInstalledState()
{
    std::optional<QString> absence;
    try {
        co_await VPNClient::shared().loadAll();
    } catch (const VPNError &failure) {
        AppLogger::vpn.error("SystemExtensionManager: failed to load VPN configs: %s", failure.what());
        if (failure.is(VPNError::serviceUnavailable))
            absence = failure.text;
    }
    error = absence;
    isInstalled = !absence;
    Defaults::standard().set(installedKey, !absence);
}
