#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/time/Clock.h"
#include "Platform/values/Published.h"

struct SilentSignInOptions;

/// Signs the device in as itself, unasked, for the panel, an expired session or the sign-in window. These sign-ins give
/// way to each other, never throw, open no window, and go on when whoever waits for them has gone. Whether one is due
/// is FirstRunCoordinator's to say.
class DeviceSignIn {
public:
    enum class LaunchOutcome { decideAgain, needsDoors, failed };

    static DeviceSignIn &shared();
    DeviceSignIn();

    /// True while a device sign-in runs. The panel then shows its spinner if nobody is signed in.
    const Published<bool> &deviceAuthInFlight = inFlight_;

    /// Signs the device in when the panel opens without a token, or waits for the sign-in that runs. Returns whether it
    /// is signed in.
    Task<bool> silentDeviceSignIn();
    /// Refreshes the subscription and sends the reports that are due when the panel opens with a token.
    static Task<> bootstrapSignedInSession();
    /// Signs in a device account whose token has expired and reloads the locations. Returns whether it is signed in.
    Task<bool> silentDeviceReauth();
    /// Signs the device in for the sign-in window: first directly, then through the service channel.
    Task<LaunchOutcome> performDeviceAuth();

    /// Makes one request, which ends with its caller. Any failure but a service out of reach calls pause().
    Task<bool> attempt(SilentSignInOptions options);

    /// Stops silent sign-ins for a minute, so that the doors are shown instead.
    void pause();
    bool isPaused() const;

private:
    Task<bool> signInAlone(SilentSignInOptions options, std::function<Task<>()> afterwards);
    Task<LaunchOutcome> tryRestrictedAreaFlow();

    Published<bool> inFlight_;
    /// The time since the boot at which the pause of silent sign-ins ends.
    Seconds pausedUntil_{};
    TaskOwner tasks_;
};
