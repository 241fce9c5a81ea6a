#pragma once

#include "Platform/vpn/VPNClient.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"

class VPNManager;

/// Our one profile in the VPN service: finds it at launch or makes it with the person's permission, and arms and
/// disarms its on-demand.
class TunnelProfile {
public:
    explicit TunnelProfile(VPNManager &manager) : manager_(manager) {}

    /// Tidies and adopts what earlier runs have left, a running tunnel included.
    void loadVPNProfilesAtLaunch();
    bool isVPNManagerReady() const { return ready_.isDone(); }
    /// Cancelling doesn't shorten it.
    Task<> waitForVPNManagerReady();

    /// As it was when it was last loaded or saved here.
    const std::optional<VPNProfile> &current() const { return profile_; }
    /// Null without a profile.
    VPNConnection *connection() const;
    /// Invalid without a profile.
    TunnelStatus tunnelStatus() const;
    /// Whether there was a tunnel to stop.
    bool stopTunnel();
    /// Changes the profile as it now stands. Throws VPNError.
    Task<> update(std::function<void(VPNSettings &)> change);
    /// Removes all of the brand's profiles, as far as it can.
    Task<> removeProfiles();

    Task<bool> ensureVPNConfiguration();
    Task<bool> createVPNConfiguration();
    /// The same for a connect. Throws permissionDenied when the person refused, and else the VPN service's error.
    Task<> requireProfile();
    PermissionExplainer explainer;
    /// The explanation or the system's question waits for the person.
    bool isAskingPerson() const;
    void reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail = {});
    Task<> reportPermissionPoll();
    void renameVPNProfileIfNeeded(const QString &trigger);

    /// For a tunnel that has come up, unless it is the service channel.
    void armOnDemand();
    /// Without force, a tunnel that is up and wished for stays armed. May be awaited, and never throws.
    TaskOwner::Started<void> disableOnDemand(bool force);
    /// Disarms when the tunnel has asked for that, and else tells it how things stand.
    void syncOnDemandWithExtension();
    /// A move has left the tunnel down: the wish is on again and on-demand armed, unless the person switched off.
    void restoreDesiredStateAfterFailedSwitch();
    void rearmOnDemandAfterFailedMove();

    /// Whether traffic to the internet leaves through another VPN's tunnel.
    bool isForeignVPNActive() const;
    /// Whether the running tunnel says that the bypass list is in force.
    Task<bool> refreshBypassAppliedFromZuriru();

private:
    Task<> loadAtLaunch();
    void takeOverTunnel();
    Task<std::optional<VPNError>> rename(VPNProfile profile, QString trigger);
    void adopt(const VPNProfile &profile);
    Task<bool> adoptExisting();
    Task<std::optional<VPNError>> create();
    void creationFailed(const VPNError &error);
    void permissionRefused(const VPNError &error);
    TaskOwner::Started<void> inTurn(Task<> change);
    Task<> arm(bool onlyConnected);
    Task<> disarm(bool force);
    bool honorExtensionDisarmRequest();

    VPNManager &manager_;
    std::optional<VPNProfile> profile_;
    Promise<> ready_;
    /// How many wait for the explanation.
    int explanations_ = 0;
    Task<std::optional<VPNError>> creation_;
    Task<> lastChange_;
    Observation status_;
    TaskOwner tasks_;
};
