#pragma once

#include "Platform/values/Observation.h"
#include "TAVICore/widget/WidgetReloads.h"
#include "TAVIONE/connection/recovery/ConnectBurst.h"
#include "TAVIONE/connection/recovery/DropRecovery.h"
#include "TAVIONE/connection/recovery/NetworkWait.h"
#include "TAVIONE/connection/recovery/PlannedTeardownHold.h"
#include "TAVIONE/connection/recovery/StartNote.h"

/// Posted when a tunnel has fallen that the person doesn't want back.
struct ConnectionLost {};

/// How a wish to be connected is given up: what is reported, and what the person sees.
struct Defeat {
    enum Shown { sheet, restrictedNetwork, otherVPN, error, lost };

    Shown shown = sheet;
    /// The result and the reason of the series.
    QString result = "failed";
    std::optional<QString> reason;
    /// The reason that is reported with the sheet or the notice of another VPN.
    QString noticeReason;
    /// The message of the status, where an error is shown.
    QString errorText;
};

/// What follows when an attempt hangs or fails before a tunnel has been up: the next way is tried, until none is left
/// and the person is told. Its members see to a missing network, a tunnel that was up, and one that moves by itself.
class TunnelRecovery {
public:
    explicit TunnelRecovery(VPNManager &manager);

    ConnectBurst burst;
    NetworkWait network;
    DropRecovery drops;
    PlannedTeardownHold hold;

    /// Whether the tunnel is down, and nothing of ours is going to raise it.
    bool isIdle() const;
    bool burstMayRetry() const;
    /// How many attempts a burst may make: from 3 to 8, depending on the entries available.
    int plannedConnectAttempts() const;

    /// Begins a new burst for the person's press, ending what is left of the last one and its recovery.
    void beginBurst();
    /// Reports the series, and forgets the attempts and the walk. Every end of a burst comes by here.
    void finishBurst(const QString &result, const std::optional<QString> &reason = {});
    void stopBurst(const QString &why) { finishBurst("stopped", why); }
    /// Gives up a burst that has no attempt left, unless the service has other entries than those that were tried.
    void endBurst();
    /// Ends burst and recovery, takes the tunnel down and tells the person: by a notification too, unless they pressed
    /// and are still looking. Every giving-up comes by here.
    void giveUp(Defeat defeat);

    /// Cuts the running attempt because there is no network, and connects again when there is one.
    void cutForNoPath();
    /// Raises a lowered tunnel again once it is known that none runs, unless the person has switched off.
    void connectUnlessUp();

    /// Notes that a start is under way, until the burst ends or the application quits.
    void noteStart() { startNote_.emplace(); }
    /// Connects at launch when the last process died while it was raising a tunnel.
    void resumeInterruptedStart();

    // Called by `network`, `drops` and `hold`, and by the flow.
    /// Whether what was begun under this generation may go on. Ends the burst when the widget has switched off.
    bool isStillWanted(int generation);
    /// Connects and only logs a failure, which the change of status follows up. True when the engine took the start.
    Task<bool> tryConnect(ConnectRequest request);

    // Called by the flow, and by the manager when the status changes.
    /// Counts the attempt that a connect of the application has committed.
    void ownAttemptBegan(const ConnectRequest &request);
    /// Counts an attempt of the widget, of on-demand or of the engine itself.
    void othersAttemptBegan(bool fromConnected);
    /// Starts the time that the tunnel has for coming up, so that no attempt hangs for ever.
    void handleConnectStuck();
    void attemptEnded() { stuckWatch_.stop(); }
    void attemptFailed(const QString &endedAs);

private:
    bool hasTunnelInHand() const;
    void widgetHasSwitched();
    void attemptBegan(ConnectBurst::Origin origin);
    void tell(const Defeat &defeat);
    static void notify(const Defeat &defeat, bool isPressed);
    Task<> endAfterRefusedSwitch(int generation);
    Task<> retryOnFreshEntries(int generation);
    bool isStartedAgainstWish() const;
    void decideStuck(Seconds waited);
    Task<> rebuild(int generation);
    bool endsForGood(bool isTunnelsEnd);
    Task<> followUp(int generation, bool wasOffline);
    Task<bool> handleConnectFailure(int generation);
    Task<> retryOnNextEntry(int generation);
    Task<> retryWithFreshConfig(int generation);
    Task<> refetchConfig();
    Task<> retryOnReachableNode(int generation);
    Task<bool> connectAgain();
    bool mayFollowUp(int generation);
    void burstStalled();

    VPNManager &manager_;
    std::optional<StartNote> startNote_;
    Timer stuckWatch_;
    Observation networkRestored_;
    WidgetReloads widget_{[this] { widgetHasSwitched(); }};
    TaskOwner tasks_;
};
