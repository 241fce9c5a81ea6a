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

    /// Asks the service for a screen when panel or main window opens, unless one is pending or being asked for.
    Task<> evaluateOnOpen();
    /// Dismisses the pending screen. With `continues`, asks for another, skipping those dismissed since the opening.
    void dismiss(bool continues, const QString &reason);

private:
    Task<> evaluate();
    void present(const LifecyclePresentation &presentation);

    Published<std::optional<LifecyclePresentation>> pending_;
    /// The uptime at which the pending screen was shown.
    Seconds shownAt_{};
    QSet<QString> dismissed_;
    bool isEvaluating_ = false;
    Observation signOut_, accountSwitch_;
    TaskOwner tasks_;
};
