#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Messages.h"
#include "Platform/values/Published.h"

/// The two long jobs that the settings start, and which go on when these close. How one has ended is posted, and so
/// reaches only a screen that is there.
class Maintenance {
public:
    struct SourcesUpdated {
        int updated = 0;
        int failed = 0;
    };
    struct RepairEnded {
        bool hasWorked = false;
    };

    static Maintenance &shared();

    Published<bool> isUpdatingServers;
    Published<bool> isRepairing;

    /// Fetches every stored source of configurations anew. One that fails keeps what it has.
    void updateServers();
    void repair();

private:
    Task<> updateAll();
    Task<> runRepair();

    TaskOwner tasks_;
};
