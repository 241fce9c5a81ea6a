#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

struct ConnectRequest;

/// Raises the service channel without a screen, for a caller that has passed its gate; and the steps that
/// RestrictedAreaInitController and the repair share with that.
struct RestrictedAreaBootstrap {
    /// Tries until the time is up, or the person switches off. True when the channel is up.
    static Task<bool> raiseServiceChannel(Seconds within);

    /// Lowers whatever tunnel there is, and waits a moment for that. No attempt that was still to come follows.
    static Task<> lowerTunnel();
    /// Stores the built-in source, unless the person has or had one of their own.
    static void ensureBuiltInServiceSource();
    /// The connect that raises the channel.
    static ConnectRequest channelRequest();
    /// Sends the service's requests through the channel.
    static void reportChannelUp();
};
