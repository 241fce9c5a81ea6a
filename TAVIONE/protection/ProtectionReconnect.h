#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

/// Brings changed protection into the tunnel, which reads its rules only at a start. A reconnect under way is never
/// cut: what is asked for meanwhile makes one more follow.
class ProtectionReconnect {
public:
    void now();
    /// For changes that come in a row: two seconds after the last, and only while there is a tunnel.
    void soon();
    /// Drops what has not begun.
    void forget();

    /// The tunnel is down, or about to be, only to take the new rules.
    Published<bool> isUnderWay;

private:
    Task<> run();

    bool isDue_ = false;
    bool isRunning_ = false;
    Timer pause_;
    TaskOwner tasks_;
};
