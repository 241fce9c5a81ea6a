#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

struct ConnectRequest;

/// Raises the service channel without a screen, for a caller that has passed its gate. Also holds the steps that
/// RestrictedAreaInitController and the repair use to raise it.
struct RestrictedAreaBootstrap {
    /// Tries to raise the channel until the time is up or the person switches off. True when the channel is up.
    static Task<bool> raiseServiceChannel(Seconds within);

    /// Lowers whatever tunnel there is, calls off the attempts still to come, and waits a moment for it to go down.
    static Task<> lowerTunnel();
    /// Stores the built-in source, unless the person has or had one of their own.
    static void ensureBuiltInServiceSource();
    /// The connect that raises the channel.
    static ConnectRequest channelRequest();
    /// Sends the service's requests through the channel.
    static void reportChannelUp();
};
