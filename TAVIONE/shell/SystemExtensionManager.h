#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"

/// Whether the VPN service is there and can start the tunnel's extension, without which no tunnel rises. The launch
/// asks; the panel shows it, and asks again before it connects.
class SystemExtensionManager {
public:
    static SystemExtensionManager &shared();
    SystemExtensionManager();

    /// Whether the extension can be started. Until the service has been asked, this is what the last run found.
    Published<bool> isInstalled;
    /// The service's refusal, or why it can't be reached.
    Published<std::optional<QString>> error;

    /// Asks the VPN service, which also starts it, and updates `isInstalled` and `error`.
    Task<> activateExtension();
};
