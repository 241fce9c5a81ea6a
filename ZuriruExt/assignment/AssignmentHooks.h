#pragma once

#include "TAVICore/policy/ClientPolicy.h"

/// What those who may move the tunnel to another node need of its provider.
struct AssignmentHooks {
    ClientPolicy::Log log;
    /// Cancels the tunnel without an error. The teardown has been marked as planned.
    std::function<void()> cancel;
};
