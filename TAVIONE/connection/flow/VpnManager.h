#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/vpn/TunnelValues.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"

class VPNConnection;

/// Runs the engine's document in the system's profile, and reports that tunnel's state, whoever has raised it.
class VpnManager {
public:
    using Report = std::function<void(TrustZuriruStatus)>;
    /// One that takes another's place tells nothing until a new tunnel begins.
    VpnManager(Report report, bool isReplacement);

    /// Throws what saving the profile or starting it throws.
    Task<> start(QString document);
    /// Whether there was a tunnel to stop, or a start on its way.
    bool stop();

private:
    Report report_;
    bool isFollowing_;
    /// A start has left that the status may not show yet.
    bool hasStarted_ = false;
    VPNConnection *connection_ = nullptr;
    Observation statuses_;
};
