#pragma once

/// One check of a connection diagnosis, and how far it has come.
struct DiagnosticProbe {
    enum State { pending, running, ok, failed, notApplicable };

    /// The check's name in the report.
    QString name;
    QString titleKey;
    State state = pending;
    std::optional<qint64> ms;
    /// What was found or went wrong; where the check doesn't apply, the key of the reason.
    QString detail;

    bool isDone() const { return state != pending && state != running; }
};
