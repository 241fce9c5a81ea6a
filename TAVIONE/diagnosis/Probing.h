#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "TAVIONE/diagnosis/DiagnosticProbe.h"

class Connection;

// What the checks of a diagnosis and the probes of the service's targets have in common.

constexpr auto probeLimit = 5s;

/// What came of a probe.
struct Finding {
    DiagnosticProbe::State state = DiagnosticProbe::ok;
    QString detail;
    qint64 ms = 0;

    static Finding passed(QString detail = {}) { return {DiagnosticProbe::ok, std::move(detail)}; }
    static Finding failure(QString detail) { return {DiagnosticProbe::failed, std::move(detail)}; }
    static Finding skipped(QString reasonKey) { return {DiagnosticProbe::notApplicable, std::move(reasonKey)}; }
};

/// Takes the time of a probe. One that throws or outlasts the limit has failed.
Task<Finding> measured(Task<Finding> probe, Seconds limit = probeLimit);

/// Both go past any tunnel. A server that is known only by its address may present any certificate.
Task<Finding> probeTCP(QString host, quint16 port);
Task<Finding> probeTLS(QString host, quint16 port, QString serverName);
Task<std::shared_ptr<Connection>> openTLS(QString host, quint16 port, QString serverName);

/// The beginning of an answer.
struct HTTPHead {
    int status = 0;
    QString location;
    /// How much of the body came along.
    qint64 bodyBytes = 0;
};
/// Gets a path over the bare connection, which follows no redirect and counts bytes as they come.
Task<HTTPHead> askFor(std::shared_ptr<Connection> connection, QString host, QString path);
