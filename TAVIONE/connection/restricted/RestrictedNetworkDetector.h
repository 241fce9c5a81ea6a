#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"

/// Looks at an attempt that is still connecting after twenty seconds, and cuts it when the device doesn't reach the
/// open internet at all.
class RestrictedNetworkDetector {
public:
    static RestrictedNetworkDetector &shared();

    /// The last attempt was cut because the network is restricted. A tunnel that comes up clears it.
    Published<bool> restrictedDetected;
    /// For the screens that tell it; the detector itself never raises it.
    Published<bool> noInternetDetected;

    /// Once, at launch.
    void start();

private:
    void arm();
    Task<> watch();

    Observation status_;
    Observation asking_;
    Task<> watchdog_;
    TaskOwner tasks_;
};
