#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;

/// Sees to it that neither on-demand nor the live tunnel stays on the service channel once the person has a
/// configuration of their own, and fetches one where they have none.
class ChannelInsurance {
public:
    explicit ChannelInsurance(VPNManager &manager) : manager_(manager) {}

    /// Tries once to leave the service channel, unless a try is running. A few more follow while the channel stays.
    Task<> run();
    void clearFetchCooldown() { fetchFailedAt_.reset(); }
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
