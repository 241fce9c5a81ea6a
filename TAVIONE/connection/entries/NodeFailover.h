#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/catalogue/VPNEndpoint.h"

class VPNManager;

/// What to do about a node that carries no traffic.
struct RecoveryVerdict {
    enum Kind { moveTo, noNetwork, sameNodeAlive, blocked };
    Kind kind;
    /// The node to move to, when the kind is moveTo.
    VPNEndpoint endpoint;
};

/// Knows the node that the tunnel was raised on, judges whether it is down, and finds the way off it.
class NodeFailover {
public:
    explicit NodeFailover(VPNManager &manager) : manager_(manager) {}

    const std::optional<QString> &lastAppliedZuriruHost() const { return host_; }
    std::optional<int> lastAppliedZuriruPort() const { return port_; }
    /// Records the host and port of the configuration that is about to be raised.
    void noteApplied(const QString &config);
    /// Tells the widget the location of the tunnel that has come up, or learns it if the extension chose the node.
    void recordAppliedGroup();
    /// Takes over the host and port that the extension or an earlier run of the application has recorded.
    void restoreEntryMemory();

    /// Has this node stand in for the one that the latest tunnel was started on, until the burst ends or the location
    /// changes.
    void replaceBy(const VPNEndpoint &standIn) { standIn_ = {host_.value_or(""), standIn}; }
    void forgetStandIn() { standIn_.reset(); }
    QString applyEndpointOverride(const QString &config) const;
    void locationChanged();

    Task<RecoveryVerdict> downNodeVerdict();
    /// Sees to it that the next connect takes another entry, or whatever the service assigns now.
    Task<> handleNodeDeath();

private:
    Task<bool> isNodeAlive();
    Task<bool> answersOverRelay() const;

    VPNManager &manager_;
    std::optional<QString> host_;
    std::optional<int> port_;
    struct StandIn {
        QString host;
        VPNEndpoint endpoint;
    };
    std::optional<StandIn> standIn_;
};
