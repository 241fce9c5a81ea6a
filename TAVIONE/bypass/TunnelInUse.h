#pragma once

#include "Platform/world/World.h"

/// Whether a tunnel is up or rising, which an edit of the bypass list won't reach. The connection keeps this up to
/// date, and the editor reads it.
struct TunnelInUse {
    static TunnelInUse &shared() { return World::shared<TunnelInUse>(); }

    bool value = false;
};
