#pragma once

#include "Platform/tasks/Task.h"

/// The person's own tunnel, in whose place the service channel is to be raised. Make one before each try, and have it
/// bring that tunnel back when the try was in vain.
class DisplacedTunnel {
public:
    DisplacedTunnel();

    /// Lowers what the try has raised, and the person's own tunnel comes back, if there was one. Does nothing when they
    /// have switched off since, and raises nothing when they have left the account.
    Task<> bringBack() const;
    /// Has that tunnel back also when the channel, which is up now, falls by itself.
    void watchChannel() const;

private:
    static Task<> followChannel(DisplacedTunnel own);
    bool isStillWished() const;

    const bool wasThere_;
    const int userOffCount_;
    const std::optional<qint64> user_;
};
