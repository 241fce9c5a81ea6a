#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Observation.h"

class VPNManager;

/// Turns what the engine reports into the application's status, and bounds a start of which it reports nothing.
class EngineWatch {
public:
    explicit EngineWatch(VPNManager &manager) : manager_(manager) {}

    void observeEngineStatus();
    void stopObserving() { engine_.stop(); }

    /// Starts a silent engine once more, and gives up a start that doesn't come to an end.
    void watchStart(int generation, const QString &config);

private:
    void engineChanged();
    void engineConnected();
    void engineDisconnected();
    bool isStillStarting(int generation) const;
    Task<> kick(int generation, QString config);

    VPNManager &manager_;
    Observation engine_;
    /// Before that, "disconnected" is the end of an older tunnel.
    bool sawConnecting_ = false;
    Timer coldStart_, startLimit_, rename_;
    TaskOwner tasks_;
};
