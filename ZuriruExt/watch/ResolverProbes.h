#pragma once

#include "Platform/tasks/Task.h"

/// The two questions of a liveness check to a public resolver, both to its TCP port 53. Neither has a time limit of
/// its own.
struct ResolverProbes {
    /// Whether a connection past the tunnel is taken.
    static Task<bool> reachOutside(QString host);
    /// Whether a query through the tunnel, for a name that no cache knows, gets any answer.
    static Task<bool> askThroughZuriru(QString host);
};
