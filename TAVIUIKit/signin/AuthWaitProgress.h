#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

#include <QObject>

/// How far the sign-in has come that a person waits for. The doors move it, and AuthWaitProgressView shows it.
class AuthWaitProgress : public QObject {
    Q_OBJECT

public:
    enum class Stage { checking, bypass, signingIn, preparing };

    struct State {
        bool active = false;
        /// The wait has lasted long enough to be shown.
        bool busy = false;
        Stage stage = Stage::checking;
        bool usedBypass = false;
        bool bypassFailed = false;
        QString note;
        /// When the wait and its current stage began, on the clock of uptime.
        Seconds startedAt = 0s, stageStartedAt = 0s;
    };

    static AuthWaitProgress &shared();

    const State &state() const { return state_; }
    /// The stages that the card lists. `bypass` is among them only once it was tried.
    QList<Stage> visibleStages() const;
    /// The progress from 0 to 1; within a stage it creeps ever more slowly.
    double fraction() const;

    /// Starts a wait, or moves on the one that runs. One that was left at `preparing` is replaced.
    void begin(Stage stage);
    /// Moves the wait on to the stage. It never goes back, except once to `bypass`.
    void advance(Stage stage);
    void reset();
    /// Records whether the bypass failed, but only in a wait that has tried it.
    void setBypassFailed(bool failed);
    void setNote(const QString &note);
    void setBusy(bool busy);
    /// Runs the operation in a fresh wait at `checking`, which is busy from one second in until it succeeds.
    Task<> runTracked(Task<> operation);

Q_SIGNALS:
    void changed();

private:
    State state_;
};
