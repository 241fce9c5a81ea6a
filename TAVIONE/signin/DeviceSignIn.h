#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

struct SilentSignInOptions;

/// The occasions on which the device signs in as itself, unasked: the panel, an expired session, the sign-in window.
/// They give way to each other, never throw, open no window, and go on when whoever waits for them has gone.
class DeviceSignIn {
public:
    enum class Outcome { signedIn, needsSignInWindow, needsSetup };
    enum class LaunchOutcome { decideAgain, needsDoors, failed };

    static DeviceSignIn &shared();
    DeviceSignIn();

    /// While this holds and nobody is signed in, the panel shows its spinner.
    const Published<bool> &deviceAuthInFlight = inFlight_;

    /// For a panel that opens without a token. Where another sign-in runs, it answers how that one ended.
    Task<Outcome> silentDeviceSignIn();
    /// For a panel that opens with one.
    static Task<> bootstrapSignedInSession();
    /// For a device account whose token has expired: true when it is signed in again. Reloads the locations.
    Task<bool> silentDeviceReauth();
    /// For the sign-in window: directly, then through the service channel.
    Task<LaunchOutcome> performDeviceAuth();

    /// The service has refused a token that it had just given. For a while only the person's own sign-in asks again.
    void pause();
    bool isPaused() const;

    /// Whether a known person has, or may have, a door of their own to come back by.
    static bool knownUserNeedsDoors();

private:
    Task<bool> signInAlone(SilentSignInOptions options, std::function<Task<>()> afterwards);
    static Task<LaunchOutcome> tryRestrictedAreaFlow();

    Published<bool> inFlight_;
    /// In uptime.
    Seconds pausedUntil_{};
    TaskOwner tasks_;
};
