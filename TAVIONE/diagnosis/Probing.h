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

/// Runs and times a probe. A probe that throws or outlasts the limit has failed.
Task<Finding> measured(Task<Finding> probe, Seconds limit = probeLimit);

/// These three functions connect outside any tunnel. With TLS, a server that is known only by its address may present
/// any certificate.
Task<Finding> probeTCP(QString host, quint16 port);
Task<Finding> probeTLS(QString host, quint16 port, QString serverName);
Task<std::shared_ptr<Connection>> openTLS(QString host, quint16 port, QString serverName);

/// The beginning of an HTTP answer.
struct HTTPHead {
    int status = 0;
    QString location;
    /// How many bytes of the body arrived with the head.
    qint64 bodyBytes = 0;
};
/// Sends a GET over the open connection and reads the answer's head. Follows no redirect.
Task<HTTPHead> askFor(std::shared_ptr<Connection> connection, QString host, QString path);
