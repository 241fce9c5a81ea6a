#pragma once

#include "TAVICore/diagnosis/Diagnostics.h"
#include "TAVIONE/diagnosis/DiagnosticProbe.h"

class DiagnosisChecks;

/// What the service is told of a diagnosis that ends now: its findings, and the device, network and tunnel that they
/// were made on.
DiagnosticsPayload diagnosisReport(const DiagnosisChecks &checks, const QList<DiagnosticProbe> &probes,
                                   const QDateTime &start);
