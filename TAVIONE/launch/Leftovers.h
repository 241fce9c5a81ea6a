#pragma once

/// Cleans up what earlier runs, versions and installations have left.
struct Leftovers {
    /// Must be called at the launch, before anything connects.
    static void tidy();
};
