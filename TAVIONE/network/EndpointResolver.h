#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "TAVICore/catalogue/VPNEndpoint.h"

/// Finds a server of the service channel that this network lets through. All its probes leave outside the tunnel.
class EndpointResolver {
public:
    static EndpointResolver &shared();

    /// The last one that answered if it still does; else the first known one that does; else one that the service
    /// names now. Nothing when none answers. Throws nothing but TaskCancelled.
    Task<std::optional<VPNEndpoint>> resolve();
    /// Whether a TLS handshake succeeds in time.
    static Task<bool> probe(VPNEndpoint endpoint, Seconds timeout);

    /// Fetches the service's own list of them, unless the stored one is young. A failure is logged.
    Task<> refreshDynamicEndpoints();
};
