#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"

class VPNManager;
struct VPNEndpoint;

/// The automatic failover. It looks at a standing tunnel every minute; after two looks without a sign of life it
/// checks the node, and moves off one that is down, as far as its cap and the hourly budget allow.
class HealthCheck {
public:
    explicit HealthCheck(VPNManager &manager) : manager_(manager) {}

    /// Starts the looks anew; they end by themselves with the tunnel.
    void startMonitoring();
    void stopMonitoring() { monitor_.cancel(); }
    void forgetMoves() { moves_ = 0; }

private:
    Task<> monitor();
    Task<> runHealthCheck();
    Task<> moveOffNode(VPNEndpoint endpoint, int generation);
    Task<> moveToFreshConfig(int generation);
    bool takeHealthMove();
    void pauseMonitoring(Seconds duration);

    VPNManager &manager_;
    int moves_ = 0;
    Seconds lastMoveAt_ = 0s;
    Timer pause_;
    Task<> monitor_;
    TaskOwner tasks_;
};
