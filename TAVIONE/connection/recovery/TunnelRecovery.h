#pragma once

#include "Platform/values/Observation.h"
#include "TAVIONE/connection/recovery/ConnectBurst.h"
#include "TAVIONE/connection/recovery/DropRecovery.h"
#include "TAVIONE/connection/recovery/NetworkWait.h"
#include "TAVIONE/connection/recovery/PlannedTeardownHold.h"

/// What follows when an attempt hangs or fails: the next way is tried, until none is left and the person is told.
/// Its members see to a missing network, a tunnel that fell, and one that moves by itself.
class TunnelRecovery {
public:
    explicit TunnelRecovery(VPNManager &manager);

    ConnectBurst burst;
    NetworkWait network;
    DropRecovery drops;
    PlannedTeardownHold hold;

    bool burstMayRetry() const;
    /// How many attempts a burst may make: from 3 to 8, depending on the entries available.
    int plannedConnectAttempts() const;

    /// Begins a new burst for the person's press, ending what is left of the last one and its recovery.
    void beginBurst();
    /// Reports the series, and forgets the attempts and the walk. Every end of a burst comes by here.
    void finishBurst(const QString &result, const std::optional<QString> &reason = {});
    void stopBurst(const QString &why) { finishBurst("stopped", why); }
    /// Gives up: takes the tunnel down and tells the person.
    void endBurst();
    /// Shows the sheet of a failed connect, or the notice of another VPN, unless the tunnel is up after all.
    void raiseConnectFailed(const QString &reason);

    /// Watches the running attempt, so that it doesn't hang for ever.
    void handleConnectStuck();

    // Called by `network`, `drops` and `hold`.
    /// Whether what was begun under this generation may go on. Ends the burst when the widget has switched off.
    bool isStillWanted(int generation);
    /// The source of the latest connect, unless that was the service account.
    std::optional<QString> sourceToRestore() const;
    /// Connects and only logs a failure, which the change of status follows up. True when the engine took the start.
    Task<bool> tryConnect(ConnectRequest request);

    // Called by the manager when the status changes.
    void attemptBegan(bool fromConnected);
    void attemptEnded() { stuckWatch_.stop(); }
    void attemptFailed(const QString &endedAs);

private:
    struct Failure;

    void decideStuck(Seconds waited);
    Task<> rebuild(int generation);
    bool endsForGood(bool isTunnelsEnd);
    Task<> followUp(Failure failure);
    Task<bool> handleConnectFailure(int generation);
    Task<> retryOnNextEntry(int generation);
    Task<> retryWithFreshConfig(int generation);
    Task<bool> retryOnReachableNode(int generation);
    Task<bool> connectAgain();
    bool mayFollowUp(int generation);
    void burstStalled();

    VPNManager &manager_;
    bool isEndingConnectBurst_ = false;
    /// The running attempt is the engine's own, for a tunnel that was up.
    bool isEngineReconnecting_ = false;
    Timer stuckWatch_;
    Observation networkRestored_;
    TaskOwner tasks_;
};
