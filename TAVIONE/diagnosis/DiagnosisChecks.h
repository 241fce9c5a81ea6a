#pragma once

#include "TAVICore/diagnosis/Diagnostics.h"
#include "TAVIONE/configurations/ZuriruProbeTarget.h"
#include "TAVIONE/diagnosis/Probing.h"

/// The checks of one diagnosis, from the network over the service and the node to the tunnel, and what they have
/// learnt for its report.
class DiagnosisChecks {
public:
    /// The port on which the service's host is asked without TLS. Tests can't listen on 80 and set another.
    static inline quint16 plainPort = 80;

    DiagnosisChecks();

    /// Lists all checks in their order, each pending.
    static QList<DiagnosticProbe> list();
    /// Runs and times the check at `index`. Never throws: an error becomes a failed finding.
    Task<Finding> run(qsizetype index);

    /// The variable of the environment that names a proxy; empty without one.
    static QString proxyVariable();

    const ZuriruProbeTarget node;
    QList<DiagnosticsPayload::ProbeV2> targetResults;
    /// How the service's targets were obtained; nothing when they weren't asked for.
    std::optional<QString> targetsOrigin;

private:
    struct Check;
    static const QList<Check> &all();

    Task<Finding> atNode(Task<Finding> probe) const;
    Task<Finding> locations();
};
