#pragma once

#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

/// Says once that the network has changed, when it has come to rest; the network that it finds counts as a change.
/// Watches as long as it lives.
class NetworkChangeMonitor {
public:
    explicit NetworkChangeMonitor(std::function<void()> onChange);

private:
    Timer debounce_;
    Observation path_;
    Observation sources_;
};
