#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

/// How long the tunnel has been up, for the views that show it.
class VPNConnectionClock {
public:
    static VPNConnectionClock &shared();

    /// Rises once a second while the clock runs, and is 0 while it doesn't.
    Published<Seconds> duration;

    /// Starts counting the duration from now.
    void startConnectionTimer();
    void stopConnectionTimer();

private:
    Timer tick_;
};
