#pragma once

#include "Platform/process/EndSignals.h"
#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// The end of the program is decided here, whoever asks for it: the person (QCoreApplication::quit()),
/// the end of the session, or SIGTERM.
class Quitting : public QObject {
    Q_OBJECT
public:
    static Quitting &shared();
    Quitting();
    ~Quitting() override;

    /// Asked at every request, also while an earlier one is still being decided. True lets the program
    /// end. Without a decision it ends at once.
    std::function<Task<bool>()> decision;

    /// Called in place of a decision when the display goes first, as at the end of a session without a session manager:
    /// the program ends on the spot, and can only leave word for the next one.
    std::function<void()> displayLost = [] {};

    /// Whether the request comes from the system, so that nobody may be there to answer a question.
    /// Another program can keep the session going: after 30 s the notice no longer counts.
    bool isSessionEnding() const { return sessionEnding_; }

    void request();
    bool eventFilter(QObject *object, QEvent *event) override;

Q_SIGNALS:
    /// The program may end: main() leaves the loop.
    void decided();
    /// The program goes on.
    void declined();

private:
    void noteSessionEnd();

    EndSignals signals_;
    bool sessionEnding_ = false;
    Timer sessionGoesOn_;
    TaskOwner tasks_;
};
