#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/network/NetworkPolicy.h"

/// Remembers where the service is when its name can't be looked up, for the application and for the tunnel.
class NetworkPolicyStore {
public:
    static NetworkPolicyStore &shared();
    NetworkPolicyStore();

    /// The policy that was fetched last, else the built-in one.
    const NetworkPolicyResponse &current() const { return current_; }
    std::optional<QString> directIP(const QString &host) const;
    QStringList backendCIDRs() const;

    /// Fetches the policy, unless the stored one is young. A failure is logged.
    Task<> refresh();

private:
    void shareWithTunnel() const;

    NetworkPolicyResponse current_;
};
