#pragma once

#include "TAVICore/reachability/ReachabilityProbe.h"

/// Finds a way to the service before a sign-in: directly, through the person's own tunnel, or through the service
/// channel.
struct AuthPreflight {
    enum class Verdict { ready, neither, noNetwork };

    /// Finds the way to the service, after explaining the VPN permission if that is still owed. Throws TaskCancelled
    /// when the person refuses the permission, or cancels the raising of the channel.
    static Task<Verdict> prepare();

    /// Asks the service's hosts until one answers or the time is up. A device without a network gets `settle` to
    /// find one.
    static Task<ReachabilityVerdict> waitUntilReady(Seconds timeout, Seconds settle);
};
