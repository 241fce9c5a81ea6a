#pragma once

#include "Platform/tasks/Task.h"

/// Lets the application end cleanly while a tunnel is up: asks the person, unless the session itself ends,
/// and takes the tunnel down before.
class MacQuitCoordinator {
public:
    static MacQuitCoordinator &shared();
    MacQuitCoordinator();

private:
    Task<bool> decide();
    static Task<bool> confirmQuitWhileConnected();
    static Task<> disconnect();

    bool isAsking_ = false;
    bool isQuitting_ = false;
};
