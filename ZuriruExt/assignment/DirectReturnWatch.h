#pragma once

#include "Platform/time/Clock.h"
#include "ZuriruExt/assignment/AssignmentHooks.h"

/// Judges a return from a relay to the direct entry, if one is due when the watch is made: an entry that carries no
/// traffic is left again, and not tried for a while.
class DirectReturnWatch {
public:
    explicit DirectReturnWatch(AssignmentHooks hooks);
    DirectReturnWatch(const DirectReturnWatch &) = delete;

private:
    void verify(double since, double deadline);
    void pause(const QString &reason) const;

    AssignmentHooks hooks_;
    Timer timer_;
};
