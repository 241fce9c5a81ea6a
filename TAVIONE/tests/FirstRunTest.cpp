// The two roads in real windows: from the first start to the first connection, and back after an expired session.

#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIONE/connection/StoredConfig.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/firstrun/GuestLinkPrompt.h"
#include "TAVIONE/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/shell/Presence.h"
#include "TAVIONE/shell/Questions.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/LaunchFixture.h"

namespace {

class FirstRun : public LaunchFixture {
protected:
    void agree()
    {
        launch();
        at(Consent).click(localized("consent_agree"));
    }
    void allowTheVPN() { at(Gate).click(localized("vpn_gate_agree")); }
    void signInByCode(const QString &address)
    {
        auto hands = at(Auth);
        hands.type("email", address);
        hands.click("requestCode");
        if (world.vpn.profiles().isEmpty())
            allowTheVPN();
        ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
        at(Auth).type("code", service.emailCodes[address].digits);
    }
    /// The service is silent on every host, unless a tunnel is up.
    void blockTheService()
    {
        auto &settings = Program::shared().settings;
        settings["ServiceAccount"] = "channel-user:secret";
        settings["ServiceAccountMarkers"] = QJsonArray{"channel-user"};
        settings["ServiceEndpoints"] =
            QJsonArray{QJsonObject{{"domain", "nl-ams.localhost"}, {"port", service.catalogue.server.port()}}};
        service.troubles = {{.silent = true}};
        blocking_ = world.vpn.observeStatus([this](const QString &, TunnelStatus tunnel) {
            service.troubles = tunnel == TunnelStatus::connected ? QList<Trouble>() : QList<Trouble>{{.silent = true}};
        });
    }
    void reachTheSetup()
    {
        Defaults::standard().set("hasGivenDataConsent", true);
        Defaults::standard().set("hasShownAppleSignInGate", true);
        launch();
        // So that the program doesn't end with the setup's window.
        windows.showOnboardingWindow();
    }
    static bool isSetUp() { return Defaults::standard().get("hasCompletedMacInitSetup", false); }
    static qint64 userId() { return KeychainHelper::shared().getUserInfo().value().id; }

private:
    Observation blocking_;
};

class Person : public Questions {
public:
    int asked = 0;
    Task<int> ask(Question) override
    {
        ++asked;
        co_return 0;
    }
};

} // namespace

TEST_F(FirstRun, AGuestAgreesAllowsTheVPNAndIsConnected)
{
    Program::shared().settings["AttributionToken"] = "campaign";
    drain();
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
    blockTheService();
    agree();
    signInByCode("robin@example.org");
    at(Main);
    EXPECT_TRUE(comesUpForThePerson());
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_EQ(RestrictedAreaInitController::shared().phase(), RestrictedAreaInitController::Phase::idle);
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

TEST_F(FirstRun, AClosedSignInIsAskedAboutOnce)
{
    const auto &person = static_cast<Person &>(world.provide<Questions>(std::make_shared<Person>()));
    agree();
    windows.showOnboardingWindow();
    closeByHand(Auth);
    at(Auth);
    closeByHand(Auth);
    pass(5s);
    EXPECT_EQ(person.asked, 1);
    EXPECT_EQ(openWindows(), "Onboarding");

    FirstRunCoordinator::shared().togglePanel({});
    EXPECT_TRUE(windows.window(Auth));
    EXPECT_FALSE(windows.isPanelOpen());
}

TEST_F(FirstRun, NoWindowOpensBeforeTheKeychainHasAnswered)
{
    haveRunBefore();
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
    world.keychain.locked = true;
    CurrentAccount::shared().publish();
    launch();
    Presence::open();
    pass(2s);
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_EQ(world.keychain.timesAsked, 1);
}

// The permission.

TEST_F(FirstRun, ARefusedPermissionMayBeGivenAtTheSecondTry)
{
    haveRunBefore();
    launch();
    world.vpn.permission = false;
    const auto connecting = start(VPNManager::shared().connect());
    auto gate = at(Gate);
    gate.click(localized("vpn_gate_agree"));
    ASSERT_TRUE(gate.waitFor(localized("vpn_gate_denied")));
    EXPECT_FALSE(gate.sees(localized("vpn_permission_required_title")));

    world.vpn.permission.reset();
    gate.click(localized("vpn_gate_agree"));
    pass(21s, 1s);
    gate.click(localized("vpn_gate_agree"));
    world.vpn.answer(true);
    EXPECT_TRUE(comesUpForThePerson());
    EXPECT_EQ(world.vpn.questions, 2) << "the third press joins the second";
    EXPECT_EQ(events("permissions_gate_done").size(), 2);
    EXPECT_FALSE(windows.window(Gate));
}

TEST_F(FirstRun, AGateThatIsClosedOrLeftAloneRefuses)
{
    haveRunBefore();
    launch();
    Presence::open();
    for (const bool closes : {true, false}) {
        const auto creating = start(VPNManager::shared().createVPNConfiguration());
        at(Gate);
        closes ? closeByHand(Gate) : pass(121s, 11s);
        ASSERT_TRUE(creating.isDone());
        EXPECT_FALSE(creating.result());
        EXPECT_EQ(openWindows(), "Main");
    }
    EXPECT_EQ(world.vpn.questions, 0);
}

TEST_F(FirstRun, AMissingPermissionIsToldAfterTheGateAndLeadsBackToIt)
{
    haveRunBefore();
    launch();
    Presence::open();
    world.vpn.permission = false;
    windows.showGateWindow();
    allowTheVPN();
    drain();
    closeByHand(Gate);
    auto main = at(Main);
    ASSERT_TRUE(main.waitFor(localized("vpn_permission_required_title")));
    world.vpn.permission = true;
    main.click(localized("retry"));
    allowTheVPN();
    EXPECT_TRUE(comesUpForThePerson());
}

// The setup.

TEST_F(FirstRun, TheSetupSignsADeviceInThroughTheChannel)
{
    blockTheService();
    reachTheSetup();
    auto setup = at(InitSetup);
    allowTheVPN();
    ASSERT_TRUE(passUntil([&] { return setup.sees(localized("mac_init_done")); }));
    EXPECT_TRUE(setup.sees(localized("init_step_auth_ok")) && setup.sees(localized("init_step_vpn_connected")));
    at(Main);
    EXPECT_TRUE(isSignedIn() && isSetUp());
    EXPECT_TRUE(comesUpForThePerson());
}

TEST_F(FirstRun, ACancelledSetupFinishesNothingAndLeavesNoChannel)
{
    blockTheService();
    reachTheSetup();
    world.vpn.holdsStarts = true;
    allowTheVPN();
    ASSERT_TRUE(passUntil([&] { return !world.vpn.starts.isEmpty(); }));
    at(InitSetup).click(localized("cancel"));
    pass(60s, 1s);
    EXPECT_EQ(openWindows(), "Onboarding");
    EXPECT_FALSE(isSetUp() || isSignedIn());
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    EXPECT_EQ(RestrictedAreaInitController::shared().phase(), RestrictedAreaInitController::Phase::idle);
}

TEST_F(FirstRun, ASetupWithoutAWayToTheServiceIsTriedAgain)
{
    service.troubles = {{.silent = true}};
    reachTheSetup();
    auto setup = at(InitSetup);
    ASSERT_TRUE(passUntil([&] { return setup.sees(localized("retry")); }));
    EXPECT_FALSE(isSetUp());
    service.troubles.clear();
    setup.click(localized("retry"));
    at(Main);
    EXPECT_TRUE(isSignedIn() && SubscriptionStore::shared().getProtectedSubscription());
}

TEST_F(FirstRun, ASkippedSetupIsDone)
{
    await(signInSilently());
    SubscriptionStore::shared().clearAllForCacheReset();
    VPNEntries::shared().clear();
    service.troubles = {{.silent = true}};
    reachTheSetup();
    auto setup = at(InitSetup);
    ASSERT_TRUE(passUntil([&] { return setup.sees(localized("skip")); }));
    setup.click(localized("skip"));
    EXPECT_TRUE(isSetUp() && windows.window(Main) && !windows.window(InitSetup));
}

// The way back.

TEST_F(FirstRun, ADeviceAccountComesBackUnseenAndKeepsItsTunnel)
{
    haveRunBefore();
    Defaults::standard().set("autoConnect", true);
    launch();
    allowTheVPN();
    ASSERT_TRUE(comesUpForThePerson());
    const auto user = userId();
    const int signIns = service.asked("/auth/device");

    post(AuthTokenExpired{});
    post(AuthTokenExpired{});
    pass(5s);
    EXPECT_TRUE(isSignedIn());
    EXPECT_EQ(userId(), user);
    EXPECT_EQ(service.asked("/auth/device"), signIns + 1);
    EXPECT_FALSE(windows.window(Auth));
    EXPECT_TRUE(world.vpn.stops.isEmpty());

    pass(60s, 5s);
    service.troubles = {{.path = "/auth/device", .status = 503}};
    post(AuthTokenExpired{});
    at(Auth);
}

TEST_F(FirstRun, APersonComesBackByTheirDoorAndAnotherOneGetsNothingOfThem)
{
    agree();
    signInByCode("robin@example.org");
    ASSERT_TRUE(comesUpForThePerson());
    const auto robin = userId();
    SubscriptionStore::shared().addThirdPartyConfig("tt://robin");

    post(AuthTokenExpired{});
    drain();
    EXPECT_EQ(openWindows(), "Auth");
    pass(60s, 5s);
    signInByCode("robin@example.org");
    at(Main);
    EXPECT_EQ(userId(), robin);
    EXPECT_TRUE(world.vpn.stops.isEmpty());
    EXPECT_FALSE(SubscriptionStore::shared().getThirdPartyConfigs().isEmpty());

    signOut();
    drain();
    EXPECT_EQ(openWindows(), "Auth");
    EXPECT_FALSE(at(Auth).texts().join(' ').contains("robin"));
    EXPECT_TRUE(SubscriptionStore::shared().getThirdPartyConfigs().isEmpty());
    EXPECT_TRUE(passUntil([&] { return world.vpn.status() == TunnelStatus::disconnected; }));

    signInByCode("kim@example.org");
    at(Main);
    EXPECT_NE(userId(), robin);
    outcome(VPNManager::shared().connect());
    EXPECT_TRUE(comesUpForThePerson());
    EXPECT_TRUE(storedPersonalConfig().value().contains(QString("user-%1:").arg(userId())));
    EXPECT_FALSE(ended);
}

TEST_F(FirstRun, AfterADeletedAccountAllBeginsAnewButTheConsent)
{
    haveRunBefore();
    launch();
    Presence::open();
    at(Main);
    signOut(true);
    pass(10s);
    EXPECT_EQ(openWindows(), "Auth");
    EXPECT_FALSE(isSignedIn() || isSetUp());
}

TEST_F(FirstRun, AGuestIsAskedToLinkOnceAWeekAndAfterThePanel)
{
    haveRunBefore();
    UserProfileCache::save({.id = userId()});
    const auto isAsked = [&] {
        ::GuestLinkPrompt::shared().maybeShow("foreground");
        const bool isOpen = windows.window(MacWindowManager::GuestLinkPrompt);
        windows.close(MacWindowManager::GuestLinkPrompt);
        return isOpen;
    };
    windows.togglePanel({});
    EXPECT_FALSE(isAsked());
    windows.closePanel();
    settle();
    EXPECT_EQ(openWindows(), "GuestLinkPrompt");
    windows.close(MacWindowManager::GuestLinkPrompt);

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
    for (int page = 0; page < 6; ++page)
        tour.click(localized("next"));
    EXPECT_FALSE(Defaults::standard().has("hasSeenOnboarding"));
    tour.click(localized("get_started"));
    EXPECT_TRUE(Defaults::standard().has("hasSeenOnboarding"));
    EXPECT_EQ(openWindows(), "");
}
