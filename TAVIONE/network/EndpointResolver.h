#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "TAVICore/catalogue/VPNEndpoint.h"

/// Finds a server of the service channel that this network lets through. All its probes leave outside the tunnel.
class EndpointResolver {
public:
    static EndpointResolver &shared();

    /// Finds a server that answers: it tries the last good one, then the known ones, then those that the service names
    /// now. When none answers it returns nothing, and has the mirror of the service's hosts fetched. Throws nothing but
    /// TaskCancelled.
    Task<std::optional<VPNEndpoint>> resolve();
    /// Whether a TLS handshake succeeds in time.
    static Task<bool> probe(VPNEndpoint endpoint, Seconds timeout);

    /// Fetches the service's list of servers, unless the stored one is less than a day old. A failure is logged.
    Task<> refreshDynamicEndpoints();
};
