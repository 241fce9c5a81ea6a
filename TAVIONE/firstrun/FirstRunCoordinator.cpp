/*
 * Leads a person from the launch through consent, sign-in and setup to the main window or the
 * panel. wayIn tells how a session can come about, and continueLaunchFlow, showUnlessAnotherIsDue
 * and signInOrGiveWay turn its answer into a window. Launch and window requests first wait for the
 * task given to start. Consent and setup are kept in Defaults, while the flags for what has been
 * offered or asked live only in this object. Observers of the account and of sign-outs bring later
 * changes back into the same flow.
 */
#include "TAVIONE/firstrun/FirstRunCoordinator.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/Quitting.h"
#include "Platform/desktop/Tray.h"
#include "Platform/keychain/Keychain.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/AuthState.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/events/ReportsAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/AutoConnect.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/notifications/HostedManager.h"
#include "TAVIONE/shell/DeliverWithRetry.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIONE/signin/DeviceSignIn.h"

using enum MacWindowManager::Kind;

namespace {

constexpr auto consentKey = "hasGivenDataConsent";
constexpr auto setupKey = "hasCompletedMacInitSetup";

bool isSignedIn()
{
    return CurrentAccount::shared().isSignedIn();
}

// Having passed the sign-in screen once is enough, even if no session exists now.
bool requiresSignIn()
{
    return !isSignedIn() && !ServiceChannelGate::hasPassedSignInScreen();
}

bool knownUserHasOwnDoor()
{
    return lastSignedInUser() && AuthIdentityCache::knowledge() != AuthIdentityCache::IdentityKnowledge::deviceOnly;
}

bool isSetUp()
{
    return Defaults::standard().get(setupKey, false);
}

/// The panel signs nobody in who has not passed the sign-in screen.
void reportRefusal()
{
    AppLogger::app.info("macOS: silent device auth refused — this install has not passed the sign-in screen");
    ClientEventQueue::shared().track(
        {.event = "launch_auth", .reason = "no_signin", .state = "refused", .detail = "mac_popover"});
}

} // namespace

FirstRunCoordinator &FirstRunCoordinator::shared()
{
    return World::shared<FirstRunCoordinator>();
}

FirstRunCoordinator::FirstRunCoordinator() : hasConsent_(Defaults::standard().get(consentKey, false))
{
    connect(&windows_, &MacWindowManager::closedByPerson, this, &FirstRunCoordinator::closedByPerson);
    // The first value is skipped, so a session that exists at construction isn't taken for a fresh
    // sign-in. Later ones count as passing the gate only while the sign-in window is open.
    account_ = CurrentAccount::shared().state.observe(
        [this](const CurrentAccount::State &account) {
            if (!account.isSignedIn)
                return;
            AuthState::shared().isAuthGateVisible = false;
            if (windows_.window(Auth))
                signInGatePassed();
        },
        Published<CurrentAccount::State>::SkipFirst);
    signOut_ = observe<UserDidLogout>([this](const UserDidLogout &logout) { signedOut(logout.accountDeleted); });
}

// The order of the tests matters. Somebody with a sign-in method of their own who signed out
// deliberately is signedOutByChoice, not ownDoor, and so isn't offered the sign-in again by the
// last branch of continueLaunchFlow. Pausing is looked at last, since it concerns only the silent
// way.
FirstRunCoordinator::WayIn FirstRunCoordinator::wayIn()
{
    if (!isSignedIn() && KeychainHelper::shared().getToken())
        CurrentAccount::shared().publish();
    if (isSignedIn())
        return WayIn::signedIn;
    if (ServiceChannelGate::signedOutDeliberately())
        return WayIn::signedOutByChoice;
    if (knownUserHasOwnDoor())
        return WayIn::ownDoor;
    if (requiresSignIn())
        return WayIn::firstSignIn;
    return DeviceSignIn::shared().isPaused() ? WayIn::paused : WayIn::silent;
}

bool FirstRunCoordinator::needsDoors()
{
    const auto way = wayIn();
    return way != WayIn::signedIn && way != WayIn::silent;
}

bool FirstRunCoordinator::isUnseen() const
{
    return !Tray::shared().isThere && !windows_.hasWindow() && !isAskingToReturn_;
}

bool FirstRunCoordinator::isFirstRunOver() const
{
    const auto isOpen = [this](MacWindowManager::Kind kind) { return windows_.window(kind) != nullptr; };
    return hasConsent && isSignedIn() && isSetUp()
        && std::ranges::none_of(std::array{Consent, Auth, Gate, InitSetup}, isOpen);
}

void FirstRunCoordinator::start(Task<> sessionKnown)
{
    sessionKnown_ = sessionKnown;
    tasks_.start([this]() -> Task<> {
        co_await sleep(1s);
        whenSessionIsKnown([this] {
            continueLaunchFlow();
            // Set before the signal, so that a receiver already sees the launch as decided.
            // Requests for a window emit the same signal without setting this.
            hasLaunchDecided_ = true;
            Q_EMIT decided();
        });
    });
}

// Runs the step at once, inside the call, if the session is known or start hasn't been called.
// Otherwise the step runs later, so callers can't count on its effects when this returns.
void FirstRunCoordinator::whenSessionIsKnown(std::function<void()> step)
{
    if (!sessionKnown_ || sessionKnown_->isDone())
        return step();
    tasks_.start([known = *sessionKnown_, step]() -> Task<> {
        co_await known.ended();
        step();
    });
}

void FirstRunCoordinator::open(MacWindowManager::Kind wanted, std::function<void()> opened)
{
    showUnlessAnotherIsDue([this, wanted, opened] {
        windows_.show(isSetUp() ? wanted : InitSetup);
        if (isSetUp())
            opened();
    });
}

// Does nothing if the window isn't open, so a repeated call doesn't bring up the main window.
void FirstRunCoordinator::closeFinished(MacWindowManager::Kind kind)
{
    if (!windows_.window(kind))
        return;
    windows_.close(kind);
    if (isUnseen())
        open();
}

void FirstRunCoordinator::togglePanel(const QRect &icon)
{
    Keychain::shared().hurry();
    // Only records the refusal. The request below then leads to the sign-in, because firstSignIn
    // needs the doors.
    whenSessionIsKnown([this] {
        if (hasConsent && wayIn() == WayIn::firstSignIn)
            reportRefusal();
    });
    showUnlessAnotherIsDue([this, icon] { windows_.togglePanel(icon); });
}

// The panel or main window may also show without a session, as long as the device can sign itself
// in; signInOrGiveWay is what then finds one.
void FirstRunCoordinator::showUnlessAnotherIsDue(std::function<void()> show)
{
    whenSessionIsKnown([this, show] {
        // An open sign-in window is at work on the session already, and stays the only one.
        if (hasConsent && !needsDoors() && (isSignedIn() || !windows_.window(Auth))) {
            show();
            windows_.close(Auth);
        } else {
            askForSignIn(false);
            // The sign-in is waiting for it, and would hide it.
            if (windows_.window(Gate))
                windows_.showGateWindow();
        }
        Q_EMIT decided();
    });
}

Task<> FirstRunCoordinator::signInOrGiveWay()
{
    if (co_await isCancelled())
        co_return;
    auto &device = DeviceSignIn::shared();
    // Read before the silent attempt, so that it describes the state from which the attempt
    // started.
    const bool isFirstTime = !device.deviceAuthInFlight && !KeychainHelper::shared().getUserInfo();
    if (const auto way = wayIn(); way == WayIn::silent) {
        co_await device.silentDeviceSignIn();
    } else if (way == WayIn::firstSignIn) {
        reportRefusal();
    }
    // The way is worked out anew, since the attempt may have brought a session or paused further
    // ones. A pause makes needsDoors true and leads to the sign-in. The setup below is reached
    // only if the way is still silent and this was the first time.
    if (wayIn() == WayIn::signedIn || co_await isCancelled())
        co_return;
    // The setup can only help where the service was out of reach.
    if (needsDoors() || !isFirstTime)
        co_return askForSignIn(false);
    AppLogger::app.error("macOS: Auth failed, no token — triggering recovery via init setup");
    windows_.showInitSetupWindow();
    windows_.closePanel();
    windows_.closeMainWindowForPopover();
}

void FirstRunCoordinator::giveConsent()
{
    Defaults::standard().set(consentKey, true);
    // Must be true before open() below, which would otherwise ask for the consent again.
    hasConsent_ = true;
    HostedManager::shared().enableAnalyticsCollection();
    tasks_.start(deliverWithRetry("reportAppLaunched", 3,
                                  [] { return api::reportAppLaunched(SharedAuthKeychain::getOrCreateDeviceId()); }));
    open();
    windows_.close(Consent);
}

void FirstRunCoordinator::continueLaunchFlow()
{
    const auto way = wayIn();
    AppLogger::app.info("FirstRunCoordinator: hasConsent=%s signedIn=%s setUp=%s", hasConsent.get(), isSignedIn(),
                        isSetUp());
    if (!hasConsent || requiresSignIn())
        askForSignIn(false);
    else if (!isSetUp() && !needsDoors())
        windows_.showInitSetupWindow();
    else if (way != WayIn::signedIn && way != WayIn::signedOutByChoice && !std::exchange(hasOfferedSignIn_, true))
        askForSignIn(false);
}

// The new window opens before the others close. Gate isn't among those closed, which lets
// showUnlessAnotherIsDue raise it again. The return question calls this as well and then cancels
// its own task, so nothing after that call there may wait.
void FirstRunCoordinator::askForSignIn(bool startAtSignIn)
{
    // The question whether to return would lie above the window.
    returnQuestion_.cancel();
    if (hasConsent)
        windows_.showAuthWindow(startAtSignIn);
    else
        windows_.showConsentWindow();
    windows_.closePanel();
    for (const auto kind : {Main, ServerPicker, GuestLinkPrompt, InitSetup})
        windows_.close(kind);
}

void FirstRunCoordinator::signInGatePassed()
{
    // Keeps requiresSignIn false after a later sign-out, unless the account is deleted.
    ServiceChannelGate::markPassedSignInScreen(true);
    open();
    // Otherwise the end of the setup connects.
    if (isSetUp())
        tasks_.start(AutoConnect::onceIfNeeded());
}

void FirstRunCoordinator::finish()
{
    // Stored first, because open() would otherwise show the setup again instead of the main
    // window.
    Defaults::standard().set(setupKey, true);
    if (wayIn() != WayIn::signedIn) {
        // Another silent sign-in would only lead back to the setup.
        DeviceSignIn::shared().pause();
        return askForSignIn(false);
    }
    open();
    windows_.close(InitSetup);
    tasks_.start(AutoConnect::onceIfNeeded());
}

// A deleted account also loses the passed sign-in screen and the finished setup, so the next
// person goes through both again. The consent stays, and so does everything after an ordinary
// sign-out. If neither a window nor the panel is open, no sign-in window appears.
void FirstRunCoordinator::signedOut(bool accountDeleted)
{
    AuthState::shared().isAuthGateVisible = !isSignedIn();
    if (accountDeleted) {
        ServiceChannelGate::markPassedSignInScreen(false);
        Defaults::standard().remove(setupKey);
    }
    if (!isSignedIn() && (windows_.hasWindow() || windows_.isPanelOpen()))
        askForSignIn(false);
}

// Without consent there is nothing to go on with, so closing that window asks the program to quit.
// For the sign-in, the exchange comes last, so the flag is raised only when a question really
// starts, and a second close can't start another meanwhile.
void FirstRunCoordinator::closedByPerson(MacWindowManager::Kind kind)
{
    if (kind == Consent)
        Quitting::shared().request();
    else if (kind == Auth && requiresSignIn() && !hasAskedToReturn_ && !std::exchange(isAskingToReturn_, true))
        returnQuestion_ = tasks_.start(askToReturnToSignIn());
}

Task<> FirstRunCoordinator::askToReturnToSignIn()
{
    co_await sleep(0.4s);
    // Checked again after the pause, in which the person may have signed in or reopened the
    // window. The question is marked as asked only here, so a needless start doesn't use it up.
    if (requiresSignIn() && !windows_.window(Auth)) {
        hasAskedToReturn_ = true;
        AppLogger::auth.info("The first sign-in window was closed without a sign-in — asking once whether to return");
        const Question question{.title = localized("auth_required"),
                                .answers = {localized("sign_in"), localized("close")}};
        try {
            // Answers are numbered in the order listed, so 0 is "sign_in".
            if (co_await Questions::shared().ask(question) == 0)
                askForSignIn(true);
        } catch (const TaskCancelled &) {
            // The person has found the way back.
        }
    }
    // Lowered before the post, so that a receiver calling isUnseen no longer finds a question
    // pending.
    isAskingToReturn_ = false;
    post(AskedToReturn{});
}
