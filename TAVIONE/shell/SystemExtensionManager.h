#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"

/// Whether the VPN service is there, without which no tunnel rises. The launch asks; the panel shows it, and asks again
/// before it connects.
class SystemExtensionManager {
public:
    static SystemExtensionManager &shared();
    SystemExtensionManager();

    /// Whether the VPN service is there. Until it has been asked, this is what the last run found.
    Published<bool> isInstalled;
    /// Why the VPN service can't be reached, if it can't.
    Published<std::optional<QString>> error;

    /// Asks the VPN service, which also starts it, and updates `isInstalled` and `error`.
    Task<> refreshInstalledState();
};
