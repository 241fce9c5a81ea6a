#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "ZuriruExt/assignment/AssignmentHooks.h"

/// Judges a return from a relay to the direct entry, if one is due when the watch is made: an entry that carries no
/// traffic is left again, and not tried for a while.
class DirectReturnWatch {
public:
    explicit DirectReturnWatch(AssignmentHooks hooks);

private:
    Task<> verify(double since);
    void pause(const QString &reason) const;

    AssignmentHooks hooks_;
    TaskOwner tasks_;
};
