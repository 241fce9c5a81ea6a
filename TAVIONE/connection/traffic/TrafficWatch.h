#pragma once

#include "Platform/network/Network.h"
#include "Platform/tasks/TaskOwner.h"
#include "TAVIONE/connection/traffic/TrafficCheck.h"

class DeadLocationCheck;
class FirstByteWatch;
class HealthCheck;
class PingProbe;
class VPNManager;

/// Finds out whether a raised tunnel carries traffic, and leaves it if not: right after the connect, after a change
/// of the network, and for as long as it stands.
class TrafficWatch {
public:
    explicit TrafficWatch(VPNManager &manager);
    ~TrafficWatch();

    /// While the check after a connect runs.
    Published<bool> isCheckingTraffic;
    /// What that check found; emptied by each new attempt.
    QJsonObject lastTrafficCheckFields;
    /// The latest handshake through the tunnel; -1 when there is none, or it failed.
    Published<int> currentPingMs{-1};

    // `since` is the start of the attempt in seconds since 1970; a tunnel that others raised has none.
    /// Checks a tunnel that has come up on a step of the entries walk, and then settles the burst or moves on. For
    /// any other tunnel it starts nothing.
    std::optional<Task<TrafficCheck>> runTrafficCheck(std::optional<double> since);
    void startFirstByteWatch(std::optional<double> since);
    /// For a status other than connected.
    void cancelTrafficCheck();
    void cancelFirstByteWatch();
    /// The person switched off: the watches end, and the moves so far are forgotten.
    void personSwitchedOff();

    /// The automatic failover, which looks at the tunnel every minute.
    void startMonitoring();
    void stopMonitoring();
    void runPingProbe();
    void stopPingProbe();

    /// The device is on another kind of network.
    void networkTypeChanged(NetworkInterface::Type type);

    /// Whether the first bytes were missed and none have come since.
    Task<bool> carriesNothing();

    // For the watches that it owns.
    /// Nothing when the counts can't be had.
    Task<std::optional<TunnelTraffic>> tunnelTraffic();
    /// Whether the tunnel runs on an entry of the stored block.
    bool usesEntriesBlock() const;
    /// Nothing when no check applies, another one runs, or the tunnel changed meanwhile.
    Task<std::optional<TrafficCheck>> checkTrafficThroughZuriru(QString reason);
    /// False when the tunnel runs on no entry.
    Task<bool> moveToNextEntry(QString reason, TrafficCheck check);
    /// Ends when no check after a connect runs.
    Task<> trafficCheckEnded();
    /// Whether the tunnel of that generation is still up, and still wanted.
    bool isStillUp(int generation) const;
    DeadLocationCheck &deadLocation() { return *deadLocation_; }

private:
    Task<TrafficCheck> raceTrafficCheck(Seconds limit);
    Task<TrafficCheck> checkAfterConnect(std::optional<double> since);
    Task<> leaveSilentEntry(TrafficCheck check, int generation);
    Task<> checkAfterNetworkChange();

    VPNManager &manager_;
    const std::unique_ptr<FirstByteWatch> firstByte_;
    const std::unique_ptr<DeadLocationCheck> deadLocation_;
    const std::unique_ptr<HealthCheck> health_;
    const std::unique_ptr<PingProbe> ping_;
    Task<TrafficCheck> trafficCheckTask_;
    Task<> networkChangeCheckTask_;
    bool liveZuriruCheckInFlight_ = false;
    TaskOwner tasks_;
};
