#include "TAVIONE/connection/VPNConnectionClock.h"

#include "Platform/world/World.h"

VPNConnectionClock &VPNConnectionClock::shared()
{
    return World::shared<VPNConnectionClock>();
}

void VPNConnectionClock::startConnectionTimer()
{
    tick_ = Clock::shared().every(
        1s, [this, start = Clock::shared().sinceBoot()] { duration = Clock::shared().sinceBoot() - start; });
}

void VPNConnectionClock::stopConnectionTimer()
{
    tick_.stop();
    duration = 0s;
}
