#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;
struct VPNEndpoint;

/// Brings back a tunnel that fell without anybody's asking: one look at its node, then a few attempts with growing
/// pauses, and then the person is told.
class DropRecovery {
public:
    explicit DropRecovery(VPNManager &manager) : manager_(manager) {}

    /// A tunnel has been up, and nobody has asked for its end.
    bool wasConnected = false;
    /// A look at the node or an attempt is under way.
    bool isAutoReconnectInProgress() const { return isInProgress_; }

    /// Starts recovering from a drop, or lets a running recovery carry on. Set the status to disconnected first.
    void handleUnexpectedDisconnect();
    /// Recovers anew when a tunnel that should be up is down.
    void resume(const char *logText);
    /// Ends the recovery and forgets that there was a tunnel: for a press or a disconnect.
    void reset();
    /// Ends the running attempt, but forgets none until the tunnel has stood.
    void tunnelCameUp();
    void tunnelStood();
    /// Stops a tunnel that doesn't come back up, looks at its node again and goes on with the next attempt.
    void attemptHung();

private:
    void continueUnexpectedDisconnect();
    void handleDisplacedByOtherVPN();
    void trackFirstDrop() const;
    void takeNextStep();
    void run(Task<bool> step);
    void waitForNetwork(const char *logText);
    Task<bool> diagnose();
    void moveTo(const VPNEndpoint &endpoint);
    Task<bool> attempt();
    Task<bool> connect();
    bool isRaisedOnDemand();
    Task<> askReplacementOncePerBurst();
    void giveUpExhausted();

    VPNManager &manager_;
    bool isInProgress_ = false;
    int attempts_ = 0;
    bool hasDiagnosed_ = false;
    bool didAskReplacement_ = false;
    /// The tunnel that was reported as fallen is still up: it carries nothing, and only a new one helps.
    bool isTunnelSilent_ = false;
    /// The latest attempt hung, which counts against its entry unless no node answers at all.
    bool hasHung_ = false;
    /// All attempts have failed; resume() makes them anew.
    bool isExhausted_ = false;
    Task<> reconnectTask_;
    TaskOwner tasks_;
};
