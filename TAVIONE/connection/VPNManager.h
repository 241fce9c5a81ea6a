#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"
#include "TAVIONE/connection/ConnectRequest.h"
#include "TAVIONE/connection/DeviceLimitBlock.h"
#include "TAVIONE/connection/ServerConfig.h"
#include "TAVIONE/connection/VPNStatus.h"

#include <source_location>

class ConnectFlow;
class ConnectReporter;
class EntryChooser;
class PermissionExplainer;
class PersonalConfig;
class ServiceChannel;
class TrafficWatch;
class TunnelProfile;
class TunnelRecovery;

/// The front door of the connection: what screens know of it, what they may ask of it, and the person's wish to
/// be connected. The work is done in its rooms, which call each other through it; a few callers outside do so too.
class VPNManager {
public:
    static VPNManager &shared();
    VPNManager();
    ~VPNManager();

    // What is shown.

    const Published<VPNStatus> &status = status_;
    /// Sets the status and at once runs all that follows from the change: reports, checks and recovery. Set what those
    /// read, such as the burst's `cut`, before calling it.
    void setStatus(VPNStatus status);
    /// The status for the person: calm through a walk over the entries, a check of the traffic, and a short drop.
    /// A service channel that carries only the service's traffic is still "connecting".
    VPNStatus displayStatus() const;
    /// Publishes every change of displayStatus().
    const Published<VPNStatus> &effectiveStatus = effectiveStatus_;

    Published<bool> isWalkingEntries;
    const Published<bool> &isCheckingTraffic() const;
    Published<bool> systemBlipHold;
    /// True from the end of a failed burst of attempts until the next connect.
    Published<bool> connectGaveUp;
    /// The tunnel's latest ping; negative while none is known.
    const Published<int> &currentPingMs() const;
    Published<bool> isLimitedMode;
    Published<VPNProtocolType> selectedProtocol;
    Published<QList<ServerConfig>> servers;
    Published<std::optional<ServerConfig>> selectedServer;

    /// Each of these asks for a sheet or a notice; the view that shows it resets the value on closing.
    Published<bool> showConnectFailedSheet;
    Published<bool> showPersonalConfigSheet;
    Published<bool> showPermissionMissingNotice;
    Published<std::optional<DeviceLimitBlock>> deviceLimitBlock;
    /// Each rise of one of these counters asks for one notice.
    Published<int> foreignVPNNoticeToken;
    Published<int> noInternetNoticeToken;
    Published<int> accountChangeNoticeToken;

    Published<bool> requiresVPNPermission;
    Published<bool> permissionDenied;
    /// The profile is being made, so the system may be asking the person for permission.
    Published<bool> isRequestingVPNPermission;

    const Published<bool> &autoReconnectEnabled = autoReconnectEnabled_;
    void setAutoReconnectEnabled(bool enabled);

    bool isOnServiceChannel() const;
    /// Whether the system has our tunnel up or on its way up.
    bool isZuriruActive() const;
    /// Whether the tunnel reaches its entry through a relay.
    bool isOnRelay() const;
    /// The node that the tunnel was last raised on.
    std::optional<QString> lastAppliedZuriruHost() const;
    std::optional<int> lastAppliedZuriruPort() const;

    /// State of the panel and the shell; the connection itself doesn't use it.
    Task<> uiConnectTask;
    bool didColdStartAssignmentRefresh = false;

    // What may be asked.

    /// Starts a connect. True when the engine took the start; only the status tells whether a tunnel is up.
    Task<bool> connect(ConnectRequest request = {});
    /// Starts taking the tunnel down; the status tells when that is done.
    void disconnect(bool userInitiated, const std::optional<QString> &cutWhy = {},
                    std::source_location caller = std::source_location::current());
    /// Keeps the tunnel from being raised automatically; one that is up stays. Await it to know that the profile is
    /// saved.
    TaskOwner::Started<void> standDownVPN(const QString &reason);

    /// Waits until the system's profiles have been looked through after the launch.
    Task<> waitForVPNManagerReady();
    /// Finds our profile or makes one, which asks the person. True when there is a profile afterwards.
    Task<bool> ensureVPNConfiguration();
    Task<bool> createVPNConfiguration();
    PermissionExplainer &explainer() const;
    void reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail = {});
    Task<> reportPermissionPoll();

    /// Asks the service whether the device still belongs on its node; unforced, only every ten minutes.
    void checkAssignment(const QString &reason, bool force);
    /// Applies changed DNS protection to the tunnel, whose fall would cut the `requests`. False when that failed.
    Task<bool> reconnectForProtectionChange(Task<> requests = {});
    /// Fetches a missing personal configuration when the service asks for a reset. Returns "already_had_config",
    /// "installed" or "fetch_failed".
    Task<QString> forceRecoverConfig();
    /// Forgets what was probed for a switch of location; called when the list of locations closes.
    void dropSwitchProbe();
    /// Stops the tunnel and erases all that could raise it again, for a fresh installation over an old one.
    void erasePersonalState();
    /// Stops the tunnel, erases the person's configuration, and removes the system's VPN profile.
    Task<> handleAccountDeleted();

    // For the connection itself.

    TunnelProfile &profile() const { return *profile_; }
    ConnectFlow &flow() const { return *flow_; }
    EntryChooser &entries() const { return *entries_; }
    PersonalConfig &config() const { return *config_; }
    ServiceChannel &channel() const { return *channel_; }
    TrafficWatch &traffic() const { return *traffic_; }
    TunnelRecovery &recovery() const { return *recovery_; }
    ConnectReporter &reporter() const { return *reporter_; }

    /// Stores the wish to be connected, which the tunnel and the VPN service read; `by` names the writing operation.
    void setDesiredConnected(bool desired, const QString &by);
    /// The person has switched the VPN off, here or in the widget.
    bool isSwitchedOff() const;
    void setSwitchedOff(bool off);
    /// Records and counts the person's switch-off in this program, and stops hiding a short drop.
    void noteSwitchOff();
    /// Counts the person's switch-offs: those in this program, and those in the widget that took the tunnel down.
    int userOffCount() const { return userOffCount_; }
    /// True in the first seconds after a switch-off, when a report of "connected" is out of date.
    bool isSwitchingOff() const;
    /// Turns the wish to be connected on for a committed connect, and clears any earlier disconnect or switch-off.
    void noteSwitchOn(const QString &by);
    /// The tunnel is down, or going down, because we asked for it: set by every disconnect.
    bool isManualDisconnect = false;

    /// Takes back what the person was told of failures, since it no longer holds.
    void takeBackFailures();
    /// Takes the tunnel as up: sets the status, ends the recovery, and starts clock and ping.
    void acceptConnected();
    /// Accepts as connected a tunnel that no connect of this run has raised, and checks if it is the service channel.
    void adoptConnected();
    /// Waits for the status to reach `state`; false when the time runs out. Cancelling doesn't shorten the wait.
    Task<bool> waitForStatus(VPNStatus::State state, Seconds limit);
    /// Shows the sheet about a missing personal configuration, unless the tunnel is up.
    void raisePersonalConfigSheet();

private:
    void installObservers();
    void statusDidChange(const VPNStatus &now, const VPNStatus &old);
    void startSystemBlipHold(const VPNStatus &to, const VPNStatus &from);
    void leaveStuckDisconnecting();
    void tunnelCameUp();
    /// Runs once a tunnel has been up for 30 s without falling. What forgets earlier failures waits for this: one that
    /// falls sooner was a failed start.
    void tunnelStood();
    void restartPreProbe(const QString &reason);
    void appDidBecomeActive();
    void accountSwitched();

    Published<VPNStatus> status_;
    Published<VPNStatus> effectiveStatus_;
    Published<bool> autoReconnectEnabled_;
    int userOffCount_ = 0;
    Seconds userTeardownUntil_ = 0s;
    Timer blipHold_;
    Timer disconnectingWatch_;
    Timer standing_;

    std::unique_ptr<TunnelProfile> profile_;
    std::unique_ptr<ConnectFlow> flow_;
    std::unique_ptr<EntryChooser> entries_;
    std::unique_ptr<PersonalConfig> config_;
    std::unique_ptr<ServiceChannel> channel_;
    std::unique_ptr<TrafficWatch> traffic_;
    std::unique_ptr<TunnelRecovery> recovery_;
    std::unique_ptr<ConnectReporter> reporter_;
    std::vector<Observation> observations_;
    TaskOwner tasks_;
};
