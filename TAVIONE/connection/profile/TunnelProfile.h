#pragma once

#include "Platform/vpn/VPNClient.h"
#include "TAVIONE/connection/profile/OnDemandSwitch.h"
#include "TAVIONE/connection/profile/PermissionExplainer.h"

class VPNManager;

/// Our one profile in the VPN service: finds it at launch, or makes it with the person's permission.
class TunnelProfile {
public:
    explicit TunnelProfile(VPNManager &manager) : onDemand(manager), manager_(manager) {}

    OnDemandSwitch onDemand;

    /// Tidies and adopts what earlier runs have left, a running tunnel included.
    void loadVPNProfilesAtLaunch();
    bool isVPNManagerReady() const { return ready_.isDone(); }
    /// Waits until the profiles have been looked through after the launch. Cancelling doesn't shorten the wait.
    Task<> waitForVPNManagerReady();

    /// The profile as it was last loaded or saved here.
    const std::optional<VPNProfile> &current() const { return profile_; }
    /// The profile's connection; null without a profile.
    VPNConnection *connection() const;
    /// The tunnel's status in the VPN service; invalid without a profile.
    TunnelStatus tunnelStatus() const;
    /// Stops the tunnel. False when there was none to stop.
    bool stopTunnel();
    /// Reloads the profile, applies `change` and saves it. Throws VPNError.
    Task<> update(std::function<void(VPNSettings &)> change);
    /// Runs a change of the profiles when the one before is through: each looks first whether there is anything to
    /// change.
    TaskOwner::Started<void> inTurn(Task<> change);
    /// Takes the service channel's document out of the profile, if it is still there and the channel is over.
    void removeChannelDocument();
    /// Removes all of the brand's profiles, as far as it can.
    Task<> removeProfiles();

    Task<bool> ensureVPNConfiguration();
    Task<bool> createVPNConfiguration();
    /// Finds or makes the profile. Throws permissionDenied when the person refused, and the VPN service's error for any
    /// other failure.
    Task<> requireProfile();
    PermissionExplainer explainer;
    /// The explanation or the system's question waits for the person.
    bool isAskingPerson() const;
    void reportPermissionEvent(bool granted, const QString &step, const std::optional<QString> &detail = {});
    Task<> reportPermissionPoll();
    void renameVPNProfileIfNeeded(const QString &trigger);

    /// Whether traffic to the internet leaves through another VPN's tunnel, and ours was not raised beside that.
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

    VPNManager &manager_;
    std::optional<VPNProfile> profile_;
    Promise<> ready_;
    /// How many callers wait for the explanation.
    int explanations_ = 0;
    Task<std::optional<VPNError>> creation_;
    Task<> lastChange_;
    Observation status_;
    TaskOwner tasks_;
};
