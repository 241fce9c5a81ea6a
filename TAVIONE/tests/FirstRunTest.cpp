// From the first start to the first connection, in real windows.

#include "Platform/tasks/Promise.h"
#include "Platform/testing/TestNotifications.h"
#include "Platform/trust/TrustRoots.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/firstrun/GuestLinkPrompt.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIONE/tests/FirstRunFixture.h"

namespace {

// Answers the program's questions in a person's place: it notes the title and returns `answer` at
// once, or leaves the question open so a test can see it withdrawn.
class Person : public Questions {
public:
    QStringList asked;
    /// Below 0, the question stands.
    int answer = 0;
    bool isBeingAsked = false;
    Task<int> ask(Question question) override
    {
        asked << question.title;
        isBeingAsked = true;
        // Runs also when the coroutine is destroyed while it waits, so `isBeingAsked` falls back
        // to false for a question that was withdrawn and not answered.
        const auto end = qScopeGuard([this] { isBeingAsked = false; });
        const Promise<int> later;
        if (answer < 0)
            co_return co_await later;
        co_return answer;
    }
};

class ClosedWindow : public FirstRun {
protected:
    // The cast holds because the object just provided is a `Person`. As a member it is in place
    // before the test body launches anything.
    Person &person = static_cast<Person &>(world.provide<Questions>(std::make_shared<Person>()));
};

} // namespace

TEST_F(FirstRun, AGuestAgreesAllowsTheVPNAndIsConnected)
{
    Program::shared().settings["AttributionToken"] = "campaign";
    drain();
    // Taken after `drain()`, so that work already under way is not counted against the two minutes
    // before the consent.
    const int requests = service.asked("");
    launch();
    auto consent = at(Consent);
    consent.click(localized("consent_decline"));
    consent.click(localized("consent_required_ok"));
    pass(120s, 5s);
    EXPECT_EQ(service.asked(""), requests) << "the service has heard of the person before they agreed";
    consent.click(localized("consent_agree"));
    EXPECT_EQ(openWindows(), "Auth");

    at(Auth).click(localized("auth_guest_title"));
    auto gate = at(Gate);
    EXPECT_EQ(world.vpn.questions, 0);
    gate.press(Qt::Key_Return);
    at(InitSetup);
    EXPECT_EQ(openWindows(), "InitSetup");
    EXPECT_TRUE(world.vpn.starts.isEmpty()) << "the connection waits for the setup";

    ASSERT_TRUE(comesUpForThePerson());
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_EQ(world.vpn.questions, 1);
    EXPECT_TRUE(SubscriptionStore::shared().getProtectedSubscription());
    EXPECT_TRUE(Defaults::standard().get("asa_attribution_sent", false));
    EXPECT_EQ(events("autoconnect_fired").size(), 1);
    EXPECT_FALSE(ended);
}

TEST_F(FirstRun, WhereTheServiceIsBlockedTheChannelLeadsToThePersonsOwnTunnel)
{
    // The service answers only while a tunnel is up, so the sign-in code has to come through the
    // service channel, which must then give way to the person's own tunnel.
    blockTheService();
    agree();
    signInByCode("robin@example.org");
    at(Main);
    EXPECT_TRUE(comesUpForThePerson());
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_EQ(RestrictedAreaInitController::shared().phase(), RestrictedAreaInitController::Phase::idle);
}

TEST_F(FirstRun, ASignInInVainIsNoLostConnection)
{
    service.lendServiceAccount();
    TrustRoots::shared() = TrustRoots(TrustRoots::Roots::None);
    world.vpn.onStart = [](TestVPN::Start) -> Task<> {
        throw VPNError(VPNError::connectionFailed, "The certificate is refused");
        // Never reached, but it makes the lambda a coroutine: the error then travels in the `Task`
        // and is not thrown at whoever calls `onStart`.
        co_return;
    };
    agree();
    auto hands = at(Auth);
    hands.type("email", "robin@example.org");
    hands.click("requestCode");
    allowTheVPN();
    pass(60s);
    EXPECT_TRUE(TestNotifications::shared().shown.isEmpty());
    EXPECT_FALSE(vpn().showConnectFailedSheet);
}

TEST_F(FirstRun, TheSessionOfAnEarlierInstallationWaitsForTheConsentToo)
{
    // Signs in before the launch, so a session is there already; the drain keeps its requests out
    // of the count.
    await(signInSilently());
    drain();
    const int requests = service.asked("");
    launch();
    auto consent = at(Consent);
    pass(120s, 5s);
    EXPECT_EQ(service.asked(""), requests);
    consent.click(localized("consent_agree"));
    EXPECT_TRUE(passUntil([] { return CurrentDeviceRow::load().has_value(); }));
}

TEST_F(FirstRun, ClosingTheConsentEndsTheProgram)
{
    launch();
    at(Consent);
    windows.showOnboardingWindow();
    at(Onboarding).click(localized("skip"));
    EXPECT_EQ(openWindows(), "Consent") << "the tour gives no consent";
    windows.showOnboardingWindow();
    closeByHand(Consent);
    EXPECT_TRUE(passUntil([&] { return ended; }, 5s));
}

TEST_F(ClosedWindow, TheSignInIsAskedAboutOnce)
{
    haveATray();
    agree();
    // The first close raises the question, and answer 0 brings the sign-in back. The second close
    // is taken as final: no window, no second question, and the tray keeps the program running.
    closeByHand(Auth);
    at(Auth);
    closeByHand(Auth);
    pass(5s);
    EXPECT_EQ(person.asked, QStringList(localized("auth_required")));
    EXPECT_EQ(openWindows(), "");

    FirstRunCoordinator::shared().togglePanel({});
    EXPECT_TRUE(windows.window(Auth));
    EXPECT_FALSE(windows.isPanelOpen());
    EXPECT_EQ(events("launch_auth").size(), 1);
}

TEST_F(ClosedWindow, TheQuestionGivesWayToWhoOpensTheSignInFromTheTray)
{
    haveATray();
    // Keeps the question open, so opening the sign-in from the tray has to withdraw it.
    person.answer = -1;
    agree();
    closeByHand(Auth);
    pass(1s);
    ASSERT_TRUE(person.isBeingAsked);
    FirstRunCoordinator::shared().togglePanel({});
    drain();
    EXPECT_EQ(openWindows(), "Auth");
    EXPECT_FALSE(person.isBeingAsked);
}

TEST_F(ClosedWindow, WithoutATrayTheSignInIsAskedAboutBeforeTheProgramEnds)
{
    agree();
    closeByHand(Auth);
    at(Auth);
    EXPECT_EQ(person.asked, QStringList(localized("auth_required")));
    EXPECT_FALSE(ended);
    closeByHand(Auth);
    EXPECT_TRUE(passUntil([&] { return ended; }, Presence::lateTrayPatience));
    EXPECT_EQ(person.asked.size(), 1);
}

TEST_F(ClosedWindow, WhoStaysSignedOutFindsTheTrayThatComesLate)
{
    // Answer 1 leaves the sign-in closed, unlike 0. The tray turns up 5 s later, and the program
    // must then outlast a full `lateTrayPatience`.
    person.answer = 1;
    agree();
    closeByHand(Auth);
    pass(5s);
    EXPECT_EQ(person.asked, QStringList(localized("auth_required")));
    haveATray();
    pass(Presence::lateTrayPatience);
    EXPECT_FALSE(ended);
}

TEST_F(ClosedWindow, WithoutATrayTheSignInsChannelEndsWithoutAQuestionOfItsOwn)
{
    person.answer = 1;
    blockTheService();
    agree();
    auto hands = at(Auth);
    hands.type("email", "robin@example.org");
    hands.click("requestCode");
    allowTheVPN();
    ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
    ASSERT_TRUE(VPNManager::shared().isOnServiceChannel());
    closeByHand(Auth);
    EXPECT_TRUE(passUntil([&] { return ended; }, 10s));
    EXPECT_EQ(person.asked, QStringList(localized("auth_required")));
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
}

TEST_F(ClosedWindow, WithoutATrayTheSetupsChannelEndsWithoutAQuestion)
{
    service.lendServiceAccount();
    // Unlike `blockTheService()`, this silence holds through the tunnel too.
    service.troubles = {{.silent = true}};
    reachTheSetup();
    auto setup = at(InitSetup);
    windows.close(Onboarding);
    allowTheVPN();
    ASSERT_TRUE(passUntil([&] { return status() == VPNStatus::connected; }));
    ASSERT_TRUE(VPNManager::shared().isOnServiceChannel());
    // Holds the stop back to show the order: the program stays until the tunnel is down, and ends
    // only after `finishStop()`.
    world.vpn.holdsStops = true;
    setup.click(localized("cancel"));
    pass(1s);
    EXPECT_FALSE(ended);
    world.vpn.finishStop();
    EXPECT_TRUE(passUntil([&] { return ended; }, 10s));
    EXPECT_EQ(person.asked, QStringList());
}

TEST_F(FirstRun, NoWindowOpensBeforeTheKeychainHasAnswered)
{
    haveRunBefore();
    // Stands for a keychain still loading. `Presence::open()` comes meanwhile, and its window must
    // be kept for later, not lost.
    const Promise<> answered;
    FirstRunCoordinator::shared().start(start([answered]() -> Task<> { co_await answered; }));
    Presence::open();
    pass(10s);
    EXPECT_EQ(openWindows(), "");
    answered.finish();
    drain();
    EXPECT_EQ(openWindows(), "Main");
}

TEST_F(FirstRun, ASessionBehindALockedKeychainNeedsNoSignIn)
{
    haveRunBefore();
    // Locked before `publish()`, so the account is announced while the keychain cannot be read.
    // The main window must open all the same, after a single request to the keychain.
    world.keychain.locked = true;
    CurrentAccount::shared().publish();
    launch();
    Presence::open();
    pass(2s);
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_EQ(world.keychain.timesAsked, 1);
}

TEST_F(FirstRun, AKeychainThatStartsWithTheLoginIsWaitedForUntilThePersonComes)
{
    haveRunBefore();
    haveATray();
    // Here the keychain is missing as well as locked. Nothing opens for 9 s; the person's call for
    // the panel ends the wait and brings the sign-in within 1 s.
    world.keychain.locked = world.keychain.missing = true;
    CurrentAccount::shared().publish();
    launch();
    pass(9s);
    EXPECT_EQ(openWindows(), "");
    FirstRunCoordinator::shared().togglePanel({});
    pass(1s);
    EXPECT_EQ(openWindows(), "Auth");
}

TEST_F(FirstRun, AGuestIsAskedToLinkOnceAWeekAndAfterThePanel)
{
    haveRunBefore();
    haveATray();
    FirstRunCoordinator::shared().start(start([]() -> Task<> { co_return; }));
    pass(2s);
    UserProfileCache::save({.id = userId()});
    // Closes the prompt after looking, so each call starts without one left open.
    const auto isAsked = [&] {
        ::GuestLinkPrompt::shared().maybeShow("foreground");
        const bool isOpen = windows.window(MacWindowManager::GuestLinkPrompt);
        windows.close(MacWindowManager::GuestLinkPrompt);
        return isOpen;
    };
    windows.togglePanel({});
    // The request made under the open panel is kept: closing the panel opens the prompt without
    // another call.
    EXPECT_FALSE(isAsked());
    windows.closePanel();
    settle();
    EXPECT_EQ(openWindows(), "GuestLinkPrompt");
    windows.close(MacWindowManager::GuestLinkPrompt);

    // The week counts from the prompt just shown: day 6 is too early, day 7 is not. Another 7 days
    // on it would be due again, but the linked Google account rules it out.
    world.clock.jump(6 * 24h);
    EXPECT_FALSE(isAsked());
    world.clock.jump(24h);
    EXPECT_TRUE(isAsked());
    world.clock.jump(7 * 24h);
    UserProfileCache::save({.id = userId(), .hasGoogle = true});
    EXPECT_FALSE(isAsked());
}

TEST_F(FirstRun, TheTourGoesForthAndBack)
{
    haveRunBefore();
    windows.showOnboardingWindow();
    auto tour = at(Onboarding);
    EXPECT_FALSE(tour.sees(localized("back")));
    tour.click(localized("next"));
    tour.click(localized("back"));
    // Next and back cancel out, so these six steps start from the first page and end on the one
    // with `get_started`. Only that click marks the tour as seen.
    for (int page = 0; page < 6; ++page)
        tour.click(localized("next"));
    EXPECT_FALSE(Defaults::standard().has("hasSeenOnboarding"));
    tour.click(localized("get_started"));
    EXPECT_TRUE(Defaults::standard().has("hasSeenOnboarding"));
    EXPECT_EQ(openWindows(), "Main");
}
