#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

#include <QObject>

/// What is due when the person comes back to the application, and once when this is made. It alone posts
/// AppDidBecomeActive.
class Activation : public QObject {
public:
    /// Each opening of the panel is a return.
    static constexpr auto pause = 30s;

    Activation();

private:
    void becameActive();
    void refresh();

    std::optional<Seconds> lastAt_;
    Observation focus_;
    TaskOwner tasks_;
};
