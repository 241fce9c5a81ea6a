#pragma once

#include "Platform/tasks/Task.h"

/// Tells the service whether this device allows notifications, each time that differs from what it was last told.
struct NotificationPermissionReporter {
    /// Nothing while nobody is signed in. A failure is logged, and the next call tries again.
    static Task<> report();
    static void clearCache();
};
