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
    /// Waits while a pick moves the tunnel, or one is on its way up: it may have read the old rules, and can't be
    /// reconnected yet.
    Task<> startIsOver() const;
    /// Takes in changed DNS servers or rules, with a reconnect if the tunnel is up. Before that it awaits the
    /// `requests` that the tunnel's fall would cut. False when it failed.
    Task<bool> reconnectForProtectionChange(Task<> requests = {});
    /// Runs while the tunnel is down for that. What is asked past it may hang, and had better wait.
    Task<bool> reconnecting;
    /// Whether an account is protected and its DNS servers are missing or not the tunnel's. True once for each account.
    bool takeResolverRefresh();
    /// Lets the next account have a refresh of its own.
    void forget() { entryDNSRefreshTried_ = false; }

private:
    void noteTunnelRules();
    bool runsOnOldResolvers() const;
    Task<bool> reconnect();

    VPNManager &manager_;
    /// A digest of the rules that the latest tunnel started with.
    QByteArray tunnelRules_;
    QStringList tunnelResolvers_;
    bool entryDNSRefreshTried_ = false;
    Observation starts_;
};
