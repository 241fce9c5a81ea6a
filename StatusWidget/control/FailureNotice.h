#pragma once

#include "Platform/tasks/Task.h"

/// Tells on the desktop that the launcher's "Connect" has failed. So that the command can end, a process of its own
/// does it, which hears of a click and takes the notification back when a tunnel is up.
struct FailureNotice {
    /// With this argument, the program is that process.
    static constexpr auto argument = "--tell-failure";

    /// Starts the process, unless the application runs, which tells by itself, or the person has switched off
    /// meanwhile.
    static void tell();
    /// Shows the notification, and ends when it is clicked, untrue or old.
    static Task<> show();
};
