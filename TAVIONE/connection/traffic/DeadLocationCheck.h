#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;

/// Looks once more at a tunnel whose first bytes never came, and moves away when nothing answers through it. Moves
/// are rationed, so that a network on which every location looks dead doesn't make us hop for ever.
class DeadLocationCheck {
public:
    explicit DeadLocationCheck(VPNManager &manager) : manager_(manager) {}

    /// The tunnel's inbound bytes when its first ones were given up on, until it shows signs of life.
    std::optional<quint64> noTrafficInboundMark;

    /// Schedules the second look at a silent tunnel. `attemptAge` is the time since the connect began.
    void schedule(Seconds attemptAge, quint64 receivedBytes);
    void cancel() { tasks_.cancelAll(); }
    /// Forgets the moves so far and the inbound mark, once a tunnel has proved usable.
    void reset();

private:
    Task<> check(Seconds delay, quint64 baseline, int generation);
    Task<> moveOffDeadLocation();

    VPNManager &manager_;
    int switches_ = 0;
    Seconds windowStartedAt_ = 0s;
    TaskOwner tasks_;
};
