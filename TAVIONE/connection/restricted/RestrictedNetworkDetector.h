#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"

/// Looks at an attempt that is still connecting after twenty seconds, and cuts it when the device doesn't reach the
/// open internet at all.
class RestrictedNetworkDetector {
public:
    static RestrictedNetworkDetector &shared();

    /// True when the last attempt was cut because the network is restricted. A tunnel that comes up clears it.
    Published<bool> restrictedDetected;
    /// Tells the screens that there is no internet; the detector itself never sets it.
    Published<bool> noInternetDetected;

    /// Starts watching the attempts to connect. Called once, at launch.
    void start();

private:
    void arm();
    Task<> watch();

    Observation status_;
    Observation asking_;
    Task<> watchdog_;
    TaskOwner tasks_;
};
