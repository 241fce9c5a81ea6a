#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

enum class ReachabilityVerdict { reachable, unreachable, noNetwork };

/// Tells a service that doesn't answer from a device without a network: the first may be blocked here.
struct ReachabilityProbe {
    /// What a failed request says. Never `reachable`.
    static ReachabilityVerdict classify(const std::exception_ptr &error);

    /// Asks a page, once there is a network or `pathWait` is over. Any answer will do. Never throws.
    static Task<ReachabilityVerdict> probe(QString url, Seconds timeout, Seconds pathWait, QString method = "HEAD");
};
