#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVIONE/network/RawReachability.h"

/// Looks at a tunnel that is still connecting twenty seconds after its start, and gives it up when the device doesn't
/// reach the open internet at all.
class RestrictedNetworkDetector {
public:
    static RestrictedNetworkDetector &shared();

    /// True when the last attempt was cut because the network is restricted. A tunnel that comes up clears it.
    Published<bool> restrictedDetected;
    /// Tells the screens that there is no internet; the detector itself never sets it.
    Published<bool> noInternetDetected;

    /// Hosts that have nothing to do with the service, and that an open network always reaches.
    QList<RawReachability::Target> canaries = {{"google.com"}, {"cloudflare.com"}};

    /// Starts watching the attempts to connect. Called once, at launch.
    void start();

private:
    void arm();
    Task<> watch();

    Observation status_;
    Observation engine_;
    Task<> watchdog_;
    TaskOwner tasks_;
};
