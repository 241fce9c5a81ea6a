#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"
#include "TAVICore/diagnosis/Diagnostics.h"
#include "TAVIONE/diagnosis/DiagnosticProbe.h"

/// The diagnosis of the connection: runs the checks, and sends their report to the service, which files it under a
/// code for the person to tell the support. It outlives its screen, but not the account.
class ConnectionDiagnostics {
public:
    struct State {
        /// Whether the checks are running or their report is being sent.
        bool isRunning = false;
        QList<DiagnosticProbe> probes;
        /// The key of the verdict's text, which names the first failed check. It is set once the checks have ended.
        std::optional<QString> verdictKey;
        std::optional<QString> resultCode;
        std::optional<QString> uploadError;
        std::optional<QString> userReason;
        QString userComment;
    };

    static ConnectionDiagnostics &shared();
    ConnectionDiagnostics();

    const Published<State> &state = state_;
    /// The report of the latest run; nothing until its checks have ended.
    const std::optional<DiagnosticsPayload> &report() const { return report_; }

    void setUserReason(const std::optional<QString> &reason);
    /// Sets the comment, cut to its first 500 Unicode scalars.
    void setUserComment(const QString &comment);

    /// Runs the checks and sends their report, unless a run or an upload is under way.
    void run();
    /// Sends the report again if its upload has failed.
    void retryUpload();

private:
    Task<> diagnose(std::optional<QString> reason, QString comment);
    Task<> upload();
    void change(const std::function<void(State &)> &edit);
    void forget();

    Published<State> state_;
    std::optional<DiagnosticsPayload> report_;
    Observation signedOut_;
    Observation switched_;
    TaskOwner tasks_;
};
