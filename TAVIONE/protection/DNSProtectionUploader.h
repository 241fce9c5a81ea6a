#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

struct DNSProtectionDay;
struct VPNStatus;

/// Brings the counts of what the tunnel has blocked to the service: when the tunnel comes up, every hour while it
/// stays, and when the person comes back to the application; at most once a minute.
class DNSProtectionUploader {
public:
    static DNSProtectionUploader &shared();

    /// Begins to follow the tunnel and the application's activity; the launch calls it.
    void start();

private:
    void statusChanged(const VPNStatus &status);
    void maybeUpload(const char *reason);
    Task<> upload(QList<DNSProtectionDay> days, const char *reason);

    std::vector<Observation> observations_;
    std::optional<Timer> hourly_;
    bool inFlight_ = false;
    std::optional<Seconds> lastAttemptAt_;
    TaskOwner tasks_;
};
