#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/values/Observation.h"

class VPNManager;

/// Knows the rules and resolvers that the running tunnel has started with, and raises it anew when others are stored.
class RunningRules {
public:
    explicit RunningRules(VPNManager &manager);

    /// Whether the stored protection or bypass list is not the one that the tunnel started with.
    bool runsOnOldRules() const;
    /// Takes in changed DNS servers or rules, with a reconnect if the tunnel is up. False when that failed.
    Task<bool> reconnectForProtectionChange();
    /// Does the same, once for each account, if that is protected and its DNS servers are missing or not the tunnel's.
    Task<> refreshEntryDNSOnceIfMissing();
    /// Lets the next account have a refresh of its own.
    void forget() { entryDNSRefreshTried_ = false; }

private:
    void noteTunnelRules();
    bool runsOnOldResolvers() const;

    VPNManager &manager_;
    /// A digest of the rules that the latest tunnel started with.
    QByteArray tunnelRules_;
    QStringList tunnelResolvers_;
    bool entryDNSRefreshTried_ = false;
    Observation starts_;
};
