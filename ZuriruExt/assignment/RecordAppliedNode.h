#pragma once

#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/TunnelRecords.h"

/// Notes the node that a tunnel of the person's was just raised on, and leaves the application an event when it is
/// another than before. `assignment` is the pending one that this start applied; without one the `cause` is told:
/// "app_config", "entry_replaced" or "profile_fallback".
void recordAppliedNode(const QString &config, const std::optional<PendingAssignment> &assignment, const QString &cause,
                       const ClientPolicy::Log &log);
