#include "TAVIONE/connection/VPNConnectionClock.h"

#include "Platform/world/World.h"

VPNConnectionClock &VPNConnectionClock::shared()
{
    return World::shared<VPNConnectionClock>();
}

void VPNConnectionClock::startConnectionTimer()
{
    if (tick_)
        return;
    tick_ = Clock::shared().every(
        1s, [this, start = Clock::shared().sinceBoot()] { duration = Clock::shared().sinceBoot() - start; });
}

void VPNConnectionClock::stopConnectionTimer()
{
    tick_.reset();
    duration = 0s;
}
