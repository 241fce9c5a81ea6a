#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

#include <QObject>

/// Prepares a fresh installation without a question: the account's own source of configurations, fetched directly or
/// through the service channel. Closing its window cancels a run, which then takes the channel down and finishes
/// nothing.
class FirstSetup : public QObject {
public:
    enum class Phase { running, restrictedArea, needsVPN, done };
    struct Progress {
        Phase phase = Phase::running;
        /// The keys of the texts for the step under way, and for those that are done.
        QString status;
        QStringList steps;
    };

    static FirstSetup &shared();
    FirstSetup();

    const Published<Progress> &progress = progress_;

    /// Does nothing while a run is under way.
    void run();

private:
    void cancel();
    Task<> runSetup(std::optional<Task<>> cancelled);
    Task<> complete(QString lastStep);
    static Task<> leaveToFirstConnect();
    Task<bool> connectThroughServiceChannel();
    Task<bool> signIn(std::optional<Seconds> limit);
    void show(Phase phase, const QString &status = {});
    void appendStep(const QString &step);

    Published<Progress> progress_;
    std::optional<Task<>> run_;
    bool isCancelled_ = false;
    Observation tunnel_;
    TaskOwner tasks_;
};
