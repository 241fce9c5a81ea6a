#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"

/// Whether the VPN service is there, without which no tunnel rises. The launch asks; the panel shows it, and asks again
/// before it connects.
class SystemExtensionManager {
public:
    static SystemExtensionManager &shared();
    SystemExtensionManager();

    /// What the last run found, until the service has been asked.
    Published<bool> isInstalled;
    /// Why it can't be reached.
    Published<std::optional<QString>> error;

    /// Asking the service starts it.
    Task<> refreshInstalledState();
};
