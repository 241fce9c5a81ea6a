#pragma once

#include "Platform/tasks/Task.h"

class VPNConnection;

/// Starts and stops the tunnel of the application's profile, whether the application runs or not: declares the
/// person's wish, and tells the widget at once. The log says why something failed.
struct TunnelSwitch {
    enum Outcome { failed, unchanged, accepted };

    static bool isApplicationRunning();
    /// Null without a profile. Throws VPNError when the VPN service doesn't answer.
    static Task<VPNConnection *> find();
    /// Null without a profile, and when the VPN service doesn't answer.
    static Task<VPNConnection *> connection();

    /// Ends when the VPN service has the order.
    static Task<Outcome> set(bool on);
    /// Ends when the tunnel is up, and then armed for on-demand, or down. False when it doesn't get there. A start that
    /// falls victim to the death of a process is made once more.
    static Task<bool> reaches(bool on);
    /// Gives the order and waits for its outcome.
    static Task<bool> setAndWait(bool on);
};
