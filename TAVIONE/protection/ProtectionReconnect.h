#pragma once

#include "Platform/tasks/TaskQueue.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

/// Brings changed protection into the tunnel, which reads its rules only at a start. A reconnect under way is never
/// cut, and cuts none of the protection's requests: all that come meanwhile make one more follow.
class ProtectionReconnect {
public:
    explicit ProtectionReconnect(const TaskQueue &requests) : requests_(requests) {}

    void now();
    /// Reconnects two seconds after the last call, if there is a tunnel, so that changes in a row share one reconnect.
    void soon();
    /// Like soon(), but only for a tunnel of the person's that runs on other rules than the stored ones.
    void ifBehind();
    /// Drops a reconnect that has not begun.
    void forget();

    /// Whether the tunnel is down, or about to be, only to take the new rules.
    Published<bool> isUnderWay;

private:
    Task<> run();

    const TaskQueue &requests_;
    bool isDue_ = false;
    bool isRunning_ = false;
    Timer pause_;
    Task<> comparing_;
    TaskOwner tasks_;
};
