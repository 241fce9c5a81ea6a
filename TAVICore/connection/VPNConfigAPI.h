#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/connection/VPNConfigResponse.h"

/// Whether the service is alive, and whether it was asked through the tunnel.
struct VPNAliveAnswer {
    int status = 0;
    std::optional<bool> viaZuriru;
};

/// The person's configuration, and what became of it.
struct VPNConfigAnswer : VPNConfigResponse {
    /// Whether its entry block was stored.
    bool entriesSaved = false;

    /// The location group on which the service wants this device, and who decided that.
    std::optional<QString> group() const { return assignment && assignment->group ? assignment->group : assignedGroup; }
    std::optional<QString> assignedBy() const { return assignment ? assignment->assignedBy : std::nullopt; }
};

/// Whether the device is on the node that the service wants it on.
struct VPNAssignmentVerdict {
    std::optional<bool> refetchConfig;
    /// "now" or "next".
    std::optional<QString> reconnect;
    std::optional<QString> locationsVersion;
    std::optional<QJsonObject> policy;

    void fields(JsonFields &json);
};

/// What a connect asks of the service.
namespace api {

Task<VPNAliveAnswer> vpnAlive();
/// Stores the entries that come along, and tells APIClient::vpnLocationChangedHandler of a move.
Task<VPNConfigAnswer> fetchVPNConfig(std::optional<QString> serverLocation = {});
/// Cheaper than that. Nothing from a service that doesn't know the question.
Task<std::optional<VPNAssignmentVerdict>> fetchVPNAssignment(QString appliedGroup, QString appliedHost);

} // namespace api
