#pragma once

#include "Platform/tasks/Task.h"
#include "TAVICore/diagnosis/Diagnostics.h"

/// Probes all at once what the service has named: its locations, well-known hosts, and a download from a node.
Task<QList<DiagnosticsPayload::ProbeV2>> probeTargets(DiagnosticTargets targets);
