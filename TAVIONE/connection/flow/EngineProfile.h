#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/vpn/TunnelValues.h"
#include "TAVICore/tunnel/ProfileDocument.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"

class VPNConnection;

/// Runs the engine's document in the system's profile, and reports that tunnel's state, whoever has raised it.
class EngineProfile {
public:
    using Report = std::function<void(TrustZuriruStatus)>;
    /// With `isReplacement`, it reports nothing until a new tunnel begins.
    EngineProfile(Report report, bool isReplacement);

    /// Saves the document in the profile and starts the tunnel. Throws when either fails.
    Task<> start(ProfileDocument document);
    /// Stops the tunnel. False when there was neither a tunnel nor a start on its way.
    bool stop();

private:
    Report report_;
    bool isFollowing_;
    /// A start has been sent that the status may not show yet.
    bool hasStarted_ = false;
    VPNConnection *connection_ = nullptr;
    Observation statuses_;
};
