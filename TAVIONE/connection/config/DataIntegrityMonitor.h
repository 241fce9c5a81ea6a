#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Fetches what a connect needs and the device lacks, while the service can still be reached: the person's
/// configuration, the entries, the locations.
class DataIntegrityMonitor {
public:
    static DataIntegrityMonitor &shared();

    /// From now on it checks at intervals, and whenever the person comes back to the application.
    void start();
    /// One at a time, and none while nobody is signed in.
    Task<> check(QString reason);

private:
    void checkLater();

    bool isChecking_ = false;
    Timer timer_;
    Observation activation_;
    TaskOwner tasks_;
};
