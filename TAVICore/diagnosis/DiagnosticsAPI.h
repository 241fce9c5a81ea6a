#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/diagnosis/Diagnostics.h"

/// What a diagnosis is to probe, or the status that came instead; 0 when nothing came.
struct DiagnosticTargetsAnswer {
    int status = 0;
    std::shared_ptr<const DiagnosticTargets> targets;
};

/// What a diagnosis asks of the service, and tells it.
namespace api {

/// Never throws APIError.
Task<DiagnosticTargetsAnswer> getDiagnosticTargets();
Task<DiagnosticsResponse> postDiagnostics(DiagnosticsPayload report);
Task<> reportVpnFailure(VpnFailureReport report);

} // namespace api
