/*
 * Decides what the sign-in window shows. startAuthFlow() asks the coordinator for the way in and
 * either starts an unasked attempt or shows a face for the person to act on. Each change of face
 * goes through show(), which also ends the wait that belonged to the previous one. An attempt's
 * outcome leads to another face or to a new decision.
 */
#include "TAVIONE/firstrun/MacRootModel.h"

#include "Platform/desktop/Desktop.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/Telemetry.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/signin/DeviceSignIn.h"
#include "TAVIONE/signin/SignOut.h"

static constexpr auto waitEscapeAfter = 12s, attemptLimit = 90s;

static void trackEscape(const char *result)
{
    ClientEventQueue::shared().track({.event = "auth_wait_escape", .result = result});
}

MacRootModel::MacRootModel()
{
    AuthAdapter::shared();
    doorsWanted_ = observe<ShowSignInDoors>([this] { show(Doors); });
    // A keyring that was locked may be open by now, and show a session to which this window gives way.
    const auto returned = [this](bool isActive) {
        if (isActive)
            tasks_.start(readKeyring());
    };
    return_ = Desktop::shared().isActive.observe(returned, Published<bool>::SkipFirst);
}

Task<> MacRootModel::readKeyring()
{
    // The keyring is opened first, so that the way in is worked out from what it then holds. The
    // result is dropped, since no face is chosen here.
    co_await SharedAuthKeychain::open(Keychain::Asker::program);
    FirstRunCoordinator::wayIn();
}

bool MacRootModel::showSkip() const
{
    return !isDeviceSignedOutOfAccount();
}

/// Only a session that ended by itself leaves its user behind.
bool MacRootModel::returningSignIn() const
{
    auto &keychain = KeychainHelper::shared();
    return ServiceChannelGate::hasPassedSignInScreen() && !keychain.getToken() && keychain.getUserInfo();
}

void MacRootModel::open(bool atSignIn)
{
    prefersDoors_ = atSignIn;
    startAuthFlow();
}

void MacRootModel::startAuthFlow()
{
    using enum FirstRunCoordinator::WayIn;
    switch (FirstRunCoordinator::wayIn()) {
    case signedIn:
        // No wait or attempt may stay active once there is a session, and show() ends both.
        show(Idle);
        // The window closes when it hears of the session.
        return CurrentAccount::shared().publish();
    case silent:
        return beginAttempt();
    case firstSignIn:
        return show(IdentityProviders::shared().apple ? Gate : Doors);
    case signedOutByChoice:
    case ownDoor:
    case paused:
        return show(Doors);
    }
}

/// An attempt that is left behind goes on, and may still sign in; but it has no more say here.
void MacRootModel::beginAttempt()
{
    // This must come first: show() stops both timers and cancels attempt_, so called later it
    // would undo what is set up below.
    show(Connecting);
    escape_ = Clock::shared().after(waitEscapeAfter, [this] {
        isEscapeVisible_ = true;
        trackEscape("offered");
        Q_EMIT changed();
    });
    limit_ = Clock::shared().after(attemptLimit, [this] {
        trackEscape("timeout");
        show(Doors);
    });
    // Cancelling attempt_ ends only this wait for the outcome. The check after the await then
    // keeps a late outcome from changing the face.
    attempt_ = tasks_.start([this, attempt = DeviceSignIn::shared().performDeviceAuth()]() -> Task<> {
        using Outcome = DeviceSignIn::LaunchOutcome;
        const auto outcome = co_await attempt;
        if (co_await isCancelled())
            co_return;
        if (outcome != Outcome::decideAgain)
            show(outcome == Outcome::needsDoors || prefersDoors_ ? Doors : Problem);
        else if (CurrentAccount::shared().isSignedIn())
            show(Idle);
        else
            startAuthFlow();
    });
}

void MacRootModel::signInManually()
{
    // Only leaving a running wait counts as a cancel; from the other faces this just shows the
    // doors.
    if (face_ == Connecting)
        trackEscape("cancel");
    show(Doors);
}

void MacRootModel::skipGate()
{
    // Marked before the flow starts again, so the new decision is made with the gate already
    // passed.
    ServiceChannelGate::markPassedSignInScreen(true);
    startAuthFlow();
}

void MacRootModel::chooseOtherOptions()
{
    ServiceChannelGate::markPassedSignInScreen(true);
    show(Doors);
}

void MacRootModel::show(Face face)
{
    static const QMap<Face, QString> screens{{Gate, "auth_gate"}, {Connecting, "auth_wait"}, {Doors, "auth_doors"}};
    attempt_.cancel();
    escape_.stop();
    limit_.stop();
    isEscapeVisible_ = false;
    // A screen is reported only when the face really changes. Idle and Problem have no name in the
    // map and go unreported.
    if (std::exchange(face_, face) != face && screens.contains(face))
        Telemetry::screen(screens[face]);
    // Sent even if the face stays the same, because the offer of a way out may have been
    // withdrawn.
    Q_EMIT changed();
}
