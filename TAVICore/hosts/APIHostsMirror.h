#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

/// The way back when no known host of the service answers: a copy of its signed list of hosts, kept elsewhere.
class APIHostsMirror {
public:
    static APIHostsMirror &shared();

    /// Fetches the list, unless that is under way or was tried within the interval. Never fails.
    Task<> refresh(Seconds minInterval);

private:
    Task<> fetch(QString url) const;

    bool busy_ = false;
};
