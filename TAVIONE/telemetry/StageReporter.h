#pragma once

#include "Platform/tasks/TaskOwner.h"

/// Tells the service how far this device has come: signed in, tried to connect, connected. Each stage goes out once
/// in a run and in order; it waits, across restarts too, for the person's consent and the service's answer.
class StageReporter {
public:
    StageReporter();
    static StageReporter &shared();

    void report(const QString &stage);
    /// Sends what waits, until nothing does or a stage is not taken.
    Task<> flush();

private:
    void store() const;

    QStringList queue_;
    QSet<QString> ackedThisSession_;
    bool isFlushing_ = false;
    TaskOwner tasks_;
};
