#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

#include <QtQml/qqmlregistration.h>

/// The sign-in window: signs the device in unasked where that is due, and otherwise shows the ways to sign in (the
/// "doors").
class MacRootModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Face face READ face NOTIFY changed)
    /// The wait has grown long, and the person is offered ways out.
    Q_PROPERTY(bool waitEscapeVisible MEMBER isEscapeVisible_ NOTIFY changed)
    /// Whether the doors offer to skip signing in.
    Q_PROPERTY(bool showSkip READ showSkip NOTIFY changed)
    Q_PROPERTY(bool returningSignIn READ returningSignIn NOTIFY changed)

public:
    /// `Idle` is for the moments before the decision, and before the window closes.
    enum Face { Idle, Gate, Connecting, Doors, Problem };
    Q_ENUM(Face)

    MacRootModel();

    Face face() const { return face_; }
    bool showSkip() const;
    bool returningSignIn() const;

    /// Starts the sign-in flow. With `atSignIn`, a failed attempt shows the doors instead of the problem.
    Q_INVOKABLE void open(bool atSignIn);
    Q_INVOKABLE void startAuthFlow();
    Q_INVOKABLE void signInManually();
    /// Leave the gate (the first offer to sign in): skipGate() goes on without it, chooseOtherOptions() shows the
    /// doors.
    Q_INVOKABLE void skipGate();
    Q_INVOKABLE void chooseOtherOptions();

Q_SIGNALS:
    void changed();

private:
    static Task<> readKeyring();
    void beginAttempt();
    void show(Face face);

    Face face_ = Idle;
    bool prefersDoors_ = false;
    bool isEscapeVisible_ = false;
    Timer escape_, limit_;
    Task<> attempt_;
    Observation doorsWanted_;
    Observation return_;
    TaskOwner tasks_;
};
