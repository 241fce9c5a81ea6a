#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;

/// Sees to it that neither on-demand nor the live tunnel stays on the service channel once the person has a
/// configuration of their own, and fetches one where they have none.
class ChannelInsurance {
public:
    explicit ChannelInsurance(VPNManager &manager) : manager_(manager) {}

    /// Gets a personal configuration if there is none, and moves on-demand and the live tunnel onto it. Does nothing
    /// while an earlier call is at it; tries a few times more while the channel stays.
    Task<> run();
    void clearFetchCooldown() { fetchFailedAt_.reset(); }
    /// Fetches a missing personal configuration when the service asks for a reset. Returns "already_had_config",
    /// "installed" or "fetch_failed".
    Task<QString> forceRecoverConfig();

private:
    Task<> heal();
    Task<bool> fetch(QString trigger);
    void retryIfStillOnChannel();

    VPNManager &manager_;
    bool isHealing_ = false;
    int retries_ = 0;
    std::optional<Seconds> fetchFailedAt_;
    Timer retry_;
    TaskOwner tasks_;
};
