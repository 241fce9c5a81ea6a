#pragma once

#include "Platform/tasks/Task.h"

struct VPNError;

/// What follows when the engine fails: a record for the application and, where the node may be at fault, an ask for
/// another one. The ask outlives the tunnel, and what it brings is for the next start.
struct TunnelFailures {
    static void startFailed(const QString &config, const VPNError &error, qint64 innerMs);
    /// Waits a few seconds for the ask, so that the start on demand that follows the fall finds its answer.
    static Task<> sessionLost(QString config);
};
