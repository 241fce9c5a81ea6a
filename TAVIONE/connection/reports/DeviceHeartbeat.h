#pragma once

#include "Platform/tasks/Task.h"

/// Tells the service that this device is alive, in which versions and languages, and whether its tunnel is up.
struct DeviceHeartbeat {
    /// Whether no heartbeat was delivered in the last quarter of an hour.
    static bool isDue();
    /// Sends a heartbeat, unless nobody is signed in. A failure is only logged.
    static Task<> send();
};
