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
/// be connected. The work is done in its rooms, which only the connection itself enters.
class VPNManager {
public:
    static VPNManager &shared();
    VPNManager();
    ~VPNManager();

    // What is shown.

    const Published<VPNStatus> &status = status_;
    /// Does at once all that follows from the change: set what that reads, as the attempt's cut, before.
    void setStatus(VPNStatus status);
    /// The status for the person: calm through a walk over the entries, a check of the traffic, and a short drop.
    VPNStatus displayStatus() const;
    /// Every change of displayStatus().
    const Published<VPNStatus> &effectiveStatus = effectiveStatus_;

    Published<bool> isWalkingEntries;
    const Published<bool> &isCheckingTraffic() const;
    Published<bool> systemBlipHold;
    /// From the end of a burst that failed to the next connect.
    Published<bool> connectGaveUp;
    /// Negative while none is known.
    const Published<int> &currentPingMs() const;
    Published<bool> isLimitedMode;
    Published<VPNProtocolType> selectedProtocol;
    Published<QList<ServerConfig>> servers;
    Published<std::optional<ServerConfig>> selectedServer;

    /// Whoever shows a sheet takes these back when it is closed.
    Published<bool> showConnectFailedSheet;
    Published<bool> showPersonalConfigSheet;
    Published<bool> showPermissionMissingNotice;
    Published<std::optional<DeviceLimitBlock>> deviceLimitBlock;
    /// Each rise asks for one notice.
    Published<int> foreignVPNNoticeToken;
    Published<int> noInternetNoticeToken;

    Published<bool> requiresVPNPermission;
    Published<bool> permissionDenied;
    /// The system is asking the person, or may be.
    Published<bool> isRequestingVPNPermission;

    const Published<bool> &autoReconnectEnabled = autoReconnectEnabled_;
    void setAutoReconnectEnabled(bool enabled);

    bool isOnServiceChannel() const;
    /// Whether the system has our tunnel up or on its way up.
    bool isZuriruActive() const;
    /// Whether it reaches its entry through a relay.
    bool isOnRelay() const;
    /// The node that it was last raised on.
    std::optional<QString> lastAppliedZuriruHost() const;
    std::optional<int> lastAppliedZuriruPort() const;

    /// Kept here for the panel and the shell, which alone use them.
    Task<> uiConnectTask;
    bool didColdStartAssignmentRefresh = false;

    // What may be asked.

    /// True when the engine took the start; only the status tells whether a tunnel is up.
    Task<bool> connect(ConnectRequest request = {});
    /// Starts taking the tunnel down; the status tells when that is done.
    void disconnect(bool userInitiated, const std::optional<QString> &cutWhy = {},
                    std::source_location caller = std::source_location::current());
    /// Nothing raises the tunnel by itself from now on. One that is up stays. May be awaited, until the profile is
    /// saved.
    TaskOwner::Started<void> standDownVPN(const QString &reason);

    /// Until the system's profiles have been looked through after the launch.
    Task<> waitForVPNManagerReady();
    /// Whether there is a profile afterwards. Making one asks the person.
    Task<bool> ensureVPNConfiguration();
    Task<bool> createVPNConfiguration();
    PermissionExplainer &explainer() const;
    void reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail = {});
    Task<> reportPermissionPoll();

    /// Asks the service whether the device still belongs on its node; unforced, only every ten minutes.
    void checkAssignment(const QString &reason, bool force);
    /// Takes changed DNS protection into the tunnel. False when that failed.
    Task<bool> reconnectForProtectionChange();
    Task<> refreshEntryDNSOnceIfMissing();
    /// Moves on-demand and the live tunnel from the service channel to the person's own configuration.
    Task<> foregroundInsurance(bool clearFetchCooldown);
    /// The service asks for a reset. Answers "already_had_config", "installed" or "fetch_failed".
    Task<QString> forceRecoverConfig();
    /// The list of locations is closed: what was probed for a switch is forgotten.
    void dropSwitchProbe();
    /// For a sign-out: stops the tunnel, and erases all that could raise it again. The second removes the profile too.
    void erasePersonalState();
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

    /// The wish that the tunnel and the VPN service read, and which operation wrote it.
    void setDesiredConnected(bool desired, const QString &by);
    /// The person has switched the VPN off, here or in the widget.
    bool isSwitchedOff() const;
    void setSwitchedOff(bool off);
    /// The person's switch-off in this program: marks it, counts it and ends the hold of a short drop.
    void noteSwitchOff();
    /// Rises with that, and when the widget's switch-off has taken the tunnel down.
    int userOffCount() const { return userOffCount_; }
    /// In the first seconds after a switch-off, when a "connected" is only late.
    bool isSwitchingOff() const;
    /// A connect is committed: the wish is on, and no disconnect or switch-off counts any more.
    void noteSwitchOn(const QString &by);
    /// The tunnel is down, or going down, because we asked for it: set by every disconnect.
    bool isManualDisconnect = false;

    /// The tunnel is up: sets the status, ends the recovery, and starts clock and ping.
    void acceptConnected();
    /// Likewise for a tunnel that no connect of this run has raised, which may be the service channel.
    void adoptConnected();
    /// True as soon as the status is as wanted; false when the time runs out. Cancelling doesn't shorten it.
    Task<bool> waitForStatus(VPNStatus::State state, Seconds limit);
    /// Unless the tunnel is up.
    void raisePersonalConfigSheet();

private:
    void installObservers();
    void statusDidChange(const VPNStatus &now, const VPNStatus &old);
    void takeBackFailures();
    void startSystemBlipHold(const VPNStatus &to, const VPNStatus &from);
    void leaveStuckDisconnecting();
    void tunnelCameUp();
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
