#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Fetches what a connect needs and the device lacks, while the service can still be reached: the person's
/// configuration, the entries, the locations.
class DataIntegrityMonitor {
public:
    static DataIntegrityMonitor &shared();

    /// Starts checking at intervals, and whenever the person comes back to the application.
    void start();
    /// Fetches what is missing, unless a check is running already or nobody is signed in.
    Task<> check(QString reason);

private:
    void checkLater();

    bool isChecking_ = false;
    Timer timer_;
    Observation activation_;
    TaskOwner tasks_;
};
