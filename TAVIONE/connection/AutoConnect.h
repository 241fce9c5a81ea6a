#pragma once

#include "Platform/tasks/Task.h"

/// The connects that the application makes for the person, and what it does where they want none.
struct AutoConnect {
    /// Whether the setting "autoConnect" is on.
    static bool isOn();
    /// Connects a moment after the launch. With the setting off, takes down a tunnel that is up against the person's
    /// wish.
    static Task<> atLaunch();
    /// Connects once when the first run is through; tries again after each sign-in until that has worked.
    static Task<> onceIfNeeded();
};
