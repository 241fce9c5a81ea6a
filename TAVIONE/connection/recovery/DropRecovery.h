#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/values/Published.h"

class VPNManager;
struct VPNEndpoint;

/// Brings back a tunnel that was up, and fell, fell silent or was lost in a move of ours: by a few attempts with
/// growing pauses, of which each failed one ends with a look at the node. Then the person is told.
class DropRecovery {
public:
    explicit DropRecovery(VPNManager &manager) : manager_(manager) {}

    /// A tunnel has been up, and nobody has asked for its end. While that holds, this class mends whatever fails;
    /// otherwise TunnelRecovery does.
    bool wasConnected = false;
    /// An attempt is under way, or a look at the node.
    const Published<bool> &isAutoReconnectInProgress = isInProgress_;

    /// Starts recovering from a drop, or lets a running attempt carry on. Set the status to disconnected first.
    void handleUnexpectedDisconnect();
    /// Goes on after an attempt that nobody has cut short.
    void attemptFailed();
    /// Recovers anew when a tunnel that should be up is down.
    void resume(const char *logText);
    /// Raises a tunnel that is down by our own doing, whatever the switch for drops says.
    void bringBack(const char *logText);
    /// No tunnel rises before the keychain is open. The person is asked for that when they come back, and only once.
    void waitForKeychain() { isLockedOut_ = true; }
    void personCameBack();
    /// Ends the recovery and forgets that there was a tunnel, but no failure: whoever lowers one may raise the next.
    void stop();
    /// Forgets the failures too: for a press, a switch-off or a giving-up.
    void reset();
    /// Gives another network attempts of its own, also when those on the last one have all failed.
    void networkChanged();
    /// Ends the running attempt, but forgets none until the tunnel has stood.
    void tunnelCameUp();
    /// Brings the tunnel back if the move that has just lowered it fails.
    void tunnelMoves();
    void tunnelStood();
    /// Stops a tunnel that hangs on its way back up or carries nothing, and goes on as if it had fallen.
    void abandonTunnel(const QString &why);

private:
    void forgetFailures();
    void stopTunnel(const QString &why);
    void trackFirstDrop() const;
    void takeNextStep();
    Task<> run(Task<bool> step);
    void waitForNetwork(const char *logText);
    Task<> openKeychain(int generation);
    Task<bool> attempt();
    Task<bool> askAboutAccount();
    Task<bool> look(bool hasFailed);
    bool isEntryToBlame() const;
    bool hasLostProcess() const;
    bool leaveEntry(const QString &why);
    void moveTo(const VPNEndpoint &endpoint);
    Task<bool> connect();
    bool isRaisedOnDemand();
    Task<> askReplacement();
    void giveUpExhausted();

    VPNManager &manager_;
    /// A tunnel has come up since the last fall, and has stood.
    bool isUp_ = false, hasStood_ = false;
    Published<bool> isInProgress_;
    /// The attempts since a tunnel has stood, or since an entry was left that only brought short ones.
    int attempts_ = 0;
    /// After the last attempt the service was asked whether it has locked the account.
    bool isAccountAsked_ = false;
    /// The tunnels in a row that fell at one entry before they had stood.
    int shortTunnels_ = 0;
    std::optional<qint64> latestEntry_;
    /// The entries that were left for those, each with the number of the relay that led there, or 0.
    QSet<std::pair<qint64, qint64>> leftWays_;
    /// All attempts have failed; resume() makes them anew.
    bool isExhausted_ = false;
    bool isLockedOut_ = false;
    Task<> reconnectTask_;
    TaskOwner tasks_;
};
