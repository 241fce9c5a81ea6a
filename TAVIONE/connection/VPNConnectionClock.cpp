#include "TAVIONE/connection/VPNConnectionClock.h"

#include "Platform/world/World.h"

VPNConnectionClock &VPNConnectionClock::shared()
{
    return World::shared<VPNConnectionClock>();
}

void VPNConnectionClock::startConnectionTimer()
{
    // The wall clock also counts the time in which the computer slept.
    tick_ = Clock::shared().every(1s, [this, start = Clock::shared().now()] {
        duration = Seconds(std::max(0.0, Clock::shared().now() - start));
    });
}

void VPNConnectionClock::stopConnectionTimer()
{
    tick_.stop();
    duration = 0s;
}
