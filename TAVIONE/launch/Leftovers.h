#pragma once

/// What earlier runs, versions and installations have left.
struct Leftovers {
    /// At the launch, before anything connects.
    static void tidy();
};
