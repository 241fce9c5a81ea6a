#pragma once

#include "Platform/network/Network.h"
#include "TAVIONE/connection/traffic/DeadLocationCheck.h"
#include "TAVIONE/connection/traffic/FirstByteWatch.h"
#include "TAVIONE/connection/traffic/HealthCheck.h"
#include "TAVIONE/connection/traffic/PingProbe.h"

class VPNManager;

/// Finds out whether a raised tunnel carries traffic, and leaves it if not: right after the connect, after a change
/// of the network, and for as long as it stands.
class TrafficWatch {
public:
    explicit TrafficWatch(VPNManager &manager);

    /// True while the traffic check after a connect runs.
    Published<bool> isCheckingTraffic;
    /// What the traffic check after the latest connect found; emptied by each new attempt.
    QJsonObject lastTrafficCheckFields;
    /// How long the latest handshake through the tunnel took; -1 when there is none, or it failed.
    Published<int> currentPingMs{-1};

    FirstByteWatch firstByte;
    DeadLocationCheck deadLocation;
    HealthCheck health;
    PingProbe ping;

    /// Checks a tunnel that has come up on a step of the entries walk, and then settles the burst or moves on. For
    /// any other tunnel it starts nothing. `since` is the start of the attempt in seconds since 1970; a tunnel that
    /// others raised has none.
    std::optional<Task<TrafficCheck>> runTrafficCheck(std::optional<double> since);
    /// Cancels the check after a connect, once the tunnel is no longer connected.
    void cancelTrafficCheck();
    /// Ends the first-byte and dead-location watches, and forgets the failover's moves so far.
    void forget();

    /// Drops the walk and the probes of the old network, then checks a standing tunnel or probes the entries anew.
    void networkTypeChanged(NetworkInterface::Type type);

    /// Whether the first bytes were missed and none have come since.
    Task<bool> carriesNothing();

    // The rest is for the watches that this class owns, and for the entries.
    /// The tunnel's byte counts; nothing when they can't be had.
    Task<std::optional<TunnelTraffic>> tunnelTraffic();
    /// Whether the tunnel runs on an entry of the stored block.
    bool usesEntriesBlock() const;
    /// Checks a standing tunnel's traffic. Nothing when no check applies, another one runs, the tunnel changed
    /// meanwhile, or the network has gone.
    Task<std::optional<TrafficCheck>> checkTrafficThroughZuriru(QString reason);
    /// Marks the tunnel's entry as failed and reconnects on the next. False when the tunnel runs on no entry.
    Task<bool> moveToNextEntry(QString reason, TrafficCheck check);
    /// Waits until the check after a connect is over, if one runs.
    Task<> trafficCheckEnded();
    /// Whether the tunnel of that generation is still up, and still wanted.
    bool isStillUp(int generation) const;

private:
    Task<TrafficCheck> raceTrafficCheck(Seconds limit);
    Task<TrafficCheck> checkAfterConnect(std::optional<double> since);
    Task<> leaveSilentEntry(TrafficCheck check, int generation);
    Task<> checkAfterNetworkChange();

    VPNManager &manager_;
    Task<TrafficCheck> trafficCheckTask_;
    Task<> networkChangeCheckTask_;
    bool liveZuriruCheckInFlight_ = false;
    TaskOwner tasks_;
};
