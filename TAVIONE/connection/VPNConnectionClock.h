#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

/// How long the tunnel has been up, for the views that show it.
class VPNConnectionClock {
public:
    static VPNConnectionClock &shared();

    /// Rises once a second while the clock runs, and is 0 while it doesn't.
    Published<Seconds> duration;

    /// Starts counting the duration from now, unless the clock runs: a tunnel may tell more than once that it is up.
    void startConnectionTimer();
    void stopConnectionTimer();

private:
    std::optional<Timer> tick_;
};
