#pragma once

#include "TAVICore/catalogue/VPNEntriesBlock.h"

/// Knobs that the service turns. Each is sent only when the service wants to change it, and keeps its
/// default in the ClientPolicy that takes it otherwise. The other numbers of ClientPolicy come with "/vpn/assignment".
struct VPNClientPolicy {
    // In seconds.
    std::optional<double> assignmentPollSec;
    std::optional<double> configRefetchSec;
    std::optional<double> locationsStaleSec;
    std::optional<double> pendingAssignmentMaxAgeSec;
    std::optional<double> assignmentFirstPollDelaySec;
    std::optional<double> cheapEndpointMissingLatchSec;
    std::optional<double> replacementWaitSec;
    std::optional<double> healthMoveForgetSec;
    std::optional<double> replacementChainForgetSec;
    // Counts.
    std::optional<double> reconnectMaxAttempts;
    std::optional<double> healthMovesPerSession;
    std::optional<double> personalConfigHopAttempts;
    std::optional<double> pendingAssignmentMaxFailures;
    std::optional<double> replacementAsksPerChain;
    std::optional<double> livenessRebuildsMax;
    std::optional<double> cheapEndpointMissingStreak;
    std::optional<double> reconnectsPerHourMax;
    std::optional<double> quickRetriesMax;

    bool operator==(const VPNClientPolicy &) const = default;
    void fields(JsonFields &json);
};

struct VPNPeerInfo {
    qint64 id = 0;
    bool isActive = false;

    void fields(JsonFields &json);
};

struct VPNProtocolsInfo {
    std::optional<bool> trusttunnel;

    void fields(JsonFields &json);
};

/// The person's own configuration: what every connect begins with.
struct VPNConfigResponse {
    bool success = false;
    /// A list of tunnel configurations, one a line.
    std::optional<QString> subscriptionUrl;
    std::optional<VPNPeerInfo> peer;
    std::optional<VPNProtocolsInfo> protocols;
    std::optional<VPNLocationChanged> locationChanged;
    std::optional<QString> assignedGroup;
    /// "now" or "next", when the tunnel is to be raised anew.
    std::optional<QString> reconnect;
    std::optional<VPNClientPolicy> policy;
    std::optional<VPNAssignment> assignment;
    std::optional<VPNEntriesBlock> entries;

    void fields(JsonFields &json);
};

struct VPNServerDetails {
    QString location;
    QString country;
    std::optional<QString> city;
    std::optional<QString> ip;
    std::optional<qint64> load;

    void fields(JsonFields &json);
};

/// A configuration that was handed over directly.
struct VPNDirectConfigResponse {
    QString type;
    QString config;
    std::optional<VPNServerDetails> serverInfo;

    void fields(JsonFields &json);
};
