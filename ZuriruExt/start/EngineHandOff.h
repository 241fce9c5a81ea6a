#pragma once

#include "Platform/tasks/Task.h"
#include "ZuriruExt/start/StartConfiguration.h"

class ZuriruProfileOverride;

/// Has the engine raise the chosen configuration, or the profile's own when it rejects that, and draws the
/// consequences of its answer.
struct EngineHandOff {
    /// Gives the configuration that runs, whose document stays in force as the override. Throws VPNError.
    static Task<StartConfiguration> raise(StartConfiguration chosen, VPNSettings profile,
                                          ZuriruProfileOverride *profileOverride);
};
