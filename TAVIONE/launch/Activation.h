#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

#include <QObject>

/// Posts AppDidBecomeActive, which nothing else does, and refreshes what may be stale: once when it is made, and
/// whenever the person comes back to the application.
class Activation : public QObject {
public:
    /// The least time between two activations, since each opening of the panel counts as coming back.
    static constexpr auto pause = 30s;

    Activation();

private:
    void becameActive();
    void refresh();

    std::optional<Seconds> lastAt_;
    Observation focus_;
    TaskOwner tasks_;
};
