#pragma once

#include "Platform/tasks/Task.h"

/// Lets the application end cleanly while a tunnel is up, and takes it down before. Asks the person first if it is
/// theirs, unless the session itself ends.
class MacQuitCoordinator {
public:
    static MacQuitCoordinator &shared();
    MacQuitCoordinator();

    /// The person has started the application again, while it was taking the tunnel down: it stays.
    void callOff() { isQuitting_ = false; }

private:
    Task<bool> decide();
    static Task<bool> confirmQuitWhileConnected();
    static Task<> disconnect();

    bool isAsking_ = false;
    bool isQuitting_ = false;
};
