#pragma once

#include "Platform/tasks/TaskOwner.h"

class VPNManager;

/// Arms and disarms the profile's on-demand, by which the VPN service raises the tunnel without us.
class OnDemandSwitch {
public:
    explicit OnDemandSwitch(VPNManager &manager) : manager_(manager) {}

    /// Arms on-demand for a tunnel that is up, unless it is the service channel. Disarms it where the person wants no
    /// dropped connection back.
    void armOnDemand();
    /// Disarms on-demand; without `force`, a tunnel that is up and wished for stays armed. May be awaited; never
    /// throws.
    TaskOwner::Started<void> disableOnDemand(bool force);
    /// Disarms on-demand if the tunnel has asked for that; otherwise tells the tunnel whether on-demand is armed.
    void syncOnDemandWithExtension();
    /// Restores the wish to be connected after a failed move, unless the person switched off, and arms on-demand where
    /// they want a dropped connection back.
    void restoreDesiredStateAfterFailedSwitch();

private:
    Task<> arm(bool onlyConnected);
    Task<> disarm(bool force);
    bool honorExtensionDisarmRequest();
    void rearmOnDemandAfterFailedMove();

    VPNManager &manager_;
    TaskOwner tasks_;
};
