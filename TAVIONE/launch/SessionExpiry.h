#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Brings the person back when the service has refused the token for good: a device account silently, others by the
/// sign-in window. The tunnel stays up.
class SessionExpiry {
public:
    SessionExpiry();

private:
    void recover();
    Task<> signInSilently();

    /// Keeps to one recovery at a time, since every refused call reports the same expiry.
    bool isRecovering_ = false;
    std::optional<Seconds> signedInSilentlyAt_;
    Observation expired_;
    Observation saved_;
    TaskOwner tasks_;
};
