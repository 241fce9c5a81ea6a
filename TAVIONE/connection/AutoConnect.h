#pragma once

#include "Platform/tasks/Task.h"

/// The connects that the application makes for the person, and what it does where they want none.
struct AutoConnect {
    /// The setting "autoConnect".
    static bool isOn();
    /// A moment after the launch. With the setting off, it takes down a tunnel that is up against the person's wish.
    static Task<> atLaunch();
    /// When the first run is through; again after each sign-in until it has worked.
    static Task<> onceIfNeeded();
};
