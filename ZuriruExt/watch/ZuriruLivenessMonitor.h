#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

/// Checks that a running tunnel still carries traffic. After three failed checks in a row it has the tunnel
/// rebuilt; when rebuilding doesn't help either, it gives up and leaves the next try to the person.
class ZuriruLivenessMonitor {
public:
    struct Hooks {
        /// Whether the resolver at this address can be reached past the tunnel, and whether it answers through it.
        std::function<Task<bool>(QString host)> probeOutsideZuriru;
        std::function<Task<bool>(QString host)> askThroughZuriru;
        std::function<void()> cancel;
    };

    ZuriruLivenessMonitor(bool isServiceChannel, Hooks hooks);

    /// Counts failures afresh.
    void start();
    void stop();
    /// Nothing is checked without a network.
    void setDeviceHasNetwork(bool hasNetwork);

private:
    Task<> check(QString target);
    void noteGood();
    void noteFailure(const QString &target);
    void stall();

    bool isServiceChannel_;
    Hooks hooks_;
    bool deviceHasNetwork_ = true;
    qsizetype nextHost_ = 0;
    QStringList failedTargets_;
    Timer timer_;
    TaskOwner tasks_;
};
