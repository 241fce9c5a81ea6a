#pragma once

#include "Platform/network/Network.h"
#include "Platform/tasks/TaskOwner.h"
#include "TAVIONE/connection/TrafficCheck.h"

class DeadLocationCheck;
class FirstByteWatch;
class HealthCheck;
class PingProbe;
class VPNManager;

/// The bytes that have gone through the running tunnel.
struct ZuriruInterfaceSample {
    qint64 receivedBytes = 0;
    qint64 sentBytes = 0;
};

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

    // `since` is the start of the attempt on the clock of uptime; a tunnel that others raised has none.
    /// Checks a tunnel that has come up on a step of the entries walk, and then settles the burst or moves on. For
    /// any other tunnel it starts nothing.
    std::optional<Task<TrafficCheck>> runTrafficCheck(std::optional<Seconds> since);
    void startFirstByteWatch(std::optional<Seconds> since);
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

    /// Nothing while no tunnel is up.
    std::optional<ZuriruInterfaceSample> findZuriruInterface() const;
    /// Whether the first bytes were missed and none have come since.
    bool carriesNothing() const;

    // For the watches that it owns.
    /// Whether the tunnel runs on an entry of the stored block.
    bool usesEntriesBlock() const;
    /// Nothing when no check applies, another one runs, or the tunnel changed meanwhile.
    Task<std::optional<TrafficCheck>> checkTrafficThroughZuriru(QString reason);
    Task<> moveToNextEntry(QString reason, TrafficCheck check);
    /// Ends when no check after a connect runs.
    Task<> trafficCheckEnded();
    DeadLocationCheck &deadLocation() { return *deadLocation_; }

private:
    Task<TrafficCheck> raceTrafficCheck(Seconds limit);
    Task<TrafficCheck> checkAfterConnect(QString net, std::optional<Seconds> since);
    Task<> leaveSilentEntry(TrafficCheck check);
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
