#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/policy/ClientPolicy.h"

struct Replacement {
    /// It is stored as the pending assignment already.
    std::optional<QString> config;
    /// Without the service's verdict the ask doesn't count; see ClientPolicy::refundReplacementAsk().
    bool hasVerdict = false;
};

/// Tells the service that a node has failed, and fetches the one to take its place; for the tunnel and the
/// application. Without a failed configuration the applied node is meant. Never throws.
Task<Replacement> askReplacement(QString failedConfig, ClientPolicy::Log log);
