#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"
#include "TAVIONE/messages/LifecyclePresentation.h"

/// Asks the service whether it has a screen for the person, and keeps that until it is answered.
class LifecycleCoordinator {
public:
    LifecycleCoordinator();
    static LifecycleCoordinator &shared();

    const Published<std::optional<LifecyclePresentation>> &pending = pending_;

    /// For an opening of panel or main window. Nothing while a screen is pending or being asked for.
    Task<> evaluateOnOpen();
    /// To continue is to ask for a further screen, which is never one of those dismissed since the opening.
    void dismiss(bool continues, const QString &reason);

private:
    Task<> evaluate();
    void present(const LifecyclePresentation &presentation);

    Published<std::optional<LifecyclePresentation>> pending_;
    /// In uptime.
    Seconds shownAt_{};
    QSet<QString> dismissed_;
    bool isEvaluating_ = false;
    Observation signOut_, accountSwitch_;
    TaskOwner tasks_;
};
