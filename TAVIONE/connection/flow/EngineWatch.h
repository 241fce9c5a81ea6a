#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"

class VPNManager;

/// Turns what the engine reports into the application's status, and bounds a start of which it reports nothing.
class EngineWatch {
public:
    explicit EngineWatch(VPNManager &manager) : manager_(manager) {}

    /// Follows the engine's reports from now on, forgetting those seen so far.
    void observeEngineStatus();
    /// Keeps the engine's reports from changing the status until release(), while an attempt prepares.
    void hold() { isHeld_ = true; }
    void release();

    /// Starts a silent engine once more, and gives up a start that doesn't come to an end.
    void watchStart(int generation, const QString &config);
    void stopWatchingStart();

private:
    void engineChanged(TrustZuriruStatus state);
    bool isLateNews() const;
    void engineConnected();
    void engineDisconnected();
    Task<> kick(int generation, QString config);
    void limitStart();
    void startTimedOut();

    VPNManager &manager_;
    /// The service is made with the manager, so that it hears of a tunnel which is found running.
    TrustZuriruService &service_ = TrustZuriruService::shared();
    Observation reports_;
    /// The engine has reported a tunnel rising or up; until it has, "disconnected" is the end of an older tunnel.
    bool sawConnecting_ = false;
    std::optional<TrustZuriruStatus> actedOn_;
    bool isHeld_ = false;
    Task<> kick_;
    Timer startLimit_, rename_;
    TaskOwner tasks_;
};
