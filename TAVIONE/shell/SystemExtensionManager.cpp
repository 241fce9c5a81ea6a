#include "TAVIONE/shell/SystemExtensionManager.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/vpn/VPNClient.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/log/AppLogger.h"

constexpr auto installedKey = "systemExtensionInstalled";

SystemExtensionManager &SystemExtensionManager::shared()
{
    return World::shared<SystemExtensionManager>();
}

SystemExtensionManager::SystemExtensionManager() : isInstalled(Defaults::standard().get(installedKey, false)) {}

Task<> SystemExtensionManager::activateExtension()
{
    const auto provider = BrandConfig::current().zuriruBundleID;
    AppLogger::vpn.info("SystemExtensionManager: requesting activation of %s (isInstalled=%s)", provider,
                        isInstalled.get());
    std::optional<QString> refusal;
    try {
        co_await VPNClient::shared().activate(provider);
    } catch (const VPNError &failure) {
        AppLogger::vpn.error("SystemExtensionManager: FAILED — %s", failure.text);
        refusal = failure.text;
    }
    error = refusal;
    isInstalled = !refusal;
    Defaults::standard().set(installedKey, !refusal);
}
