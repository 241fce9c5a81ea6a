#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Knows from the service whether this version is too old, and whether a newer one is on offer. It asks anew whenever
/// the person comes back to the application; in between, and without an answer, the last one holds.
class VersionGate : public QObject {
    Q_OBJECT

public:
    struct Decision {
        /// An update is not needed, recommended, or required.
        enum Kind { ok, soft, hard };
        Kind kind = ok;
        /// The service's own words, if it has any.
        QString message;
    };
    struct UpdatePrompt {
        QString version;
        /// Whether the update has been put off too often and for too long to be put off again.
        bool frozen = false;

        bool operator==(const UpdatePrompt &) const = default;
    };

    VersionGate();
    static VersionGate &shared();

    const Decision &decision() const { return decision_; }
    /// Whether the service names a newer release, or calls this one too old.
    bool knowsNewerVersion() const { return knowsNewerVersion_; }
    /// Asks the service anew, and returns whether it has answered.
    Task<bool> refresh();
    /// Counts the person's visits to the application. One lasts until they have been away for some seconds.
    int visit() const { return entry_.number; }

    /// The prompt that this window shows now. Only the first window on screen shows one, unless it is frozen.
    std::optional<UpdatePrompt> promptFor(const QObject *surface) const;
    void claimPromptHost(const QObject *surface);
    void releasePromptHost(const QObject *surface);

    void promptShown();
    void promptLater();
    void promptUpdate() const;

Q_SIGNALS:
    void changed();

private:
    void noteEntry();
    void evaluate();

    Decision decision_;
    bool knowsNewerVersion_ = false;
    std::optional<UpdatePrompt> prompt_;
    QList<const QObject *> surfaces_;

    struct Entry {
        int number = 0;
        bool isPromptDismissed = false;
        bool isShownReported = false;
        /// The time since the boot at which the person last left the application.
        std::optional<Seconds> leftForegroundAt;
    } entry_;
    Observation activation_, leaving_;
    TaskOwner tasks_;
};
