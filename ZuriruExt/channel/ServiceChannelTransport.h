#pragma once

#include "Platform/network/Network.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/ZuriruRequests.h"

/// Through the tunnel while the service channel is up, since that is the one way to the service then.
inline ZuriruTransport serviceChannelTransport(Seconds idleLimit)
{
    return {.directLimit = 15s,
            .idleLimit = idleLimit,
            .route = isServiceChannelUp() ? std::optional(Route::System) : std::nullopt};
}
