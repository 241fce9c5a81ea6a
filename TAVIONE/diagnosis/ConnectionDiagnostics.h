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
        /// A run, or the sending of its report anew.
        bool isRunning = false;
        QList<DiagnosticProbe> probes;
        /// Once the checks have ended: names the first that failed.
        std::optional<QString> verdictKey;
        std::optional<QString> resultCode;
        std::optional<QString> uploadError;
        std::optional<QString> userReason;
        QString userComment;
    };

    static ConnectionDiagnostics &shared();
    ConnectionDiagnostics();

    const Published<State> &state = state_;
    /// Of the last run whose checks have ended.
    const std::optional<DiagnosticsPayload> &report() const { return report_; }

    void setUserReason(const std::optional<QString> &reason);
    /// Keeps the first 500 Unicode scalars.
    void setUserComment(const QString &comment);

    /// Neither does anything while one of them runs.
    void run();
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
