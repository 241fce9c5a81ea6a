// Which window is due when a silent sign-in fails, and when a guest is asked to link, in real windows.

#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/UserProfile.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVIONE/account/MacAccountModel.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/tests/FirstRunFixture.h"
#include "TAVIUIKit/signin/MailedCode.h"
#include "TAVIWidgetCore/snapshot/VPNWidgetSnapshot.h"

namespace {

class DueWindow : public FirstRun {
protected:
    DueWindow()
    {
        haveRunBefore();
        service.lendServiceAccount();
    }

    /// Leaves a device that has been through the first run, and knows of no account.
    static void loseTheSession()
    {
        KeychainHelper::shared().deleteUserInfo();
        CurrentAccount::shared().expire();
    }
    void lockTheKeyring()
    {
        world.keychain.locked = world.keychain.refuses = true;
        CurrentAccount::shared().publish();
    }
    void launchAndOpen()
    {
        launch();
        Presence::open();
    }
    void expectTheDoors()
    {
        pass(3s);
        ASSERT_EQ(openWindows(), "Auth");
        EXPECT_TRUE(at(Auth).sees(localized("auth_guest_title")));
        EXPECT_TRUE(world.vpn.starts.isEmpty());
    }
};

class GuestPrompt : public DueWindow {
protected:
    GuestPrompt() { UserProfileCache::save({.id = userId()}); }

    Hands askForCode()
    {
        auto hands = at(MacWindowManager::GuestLinkPrompt);
        hands.type("email", address);
        hands.click("requestCode");
        return hands;
    }
    void closeWhileTheCodeIsChecked()
    {
        auto hands = askForCode();
        ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
        service.troubles = {{.path = "/auth/verify-code", .delay = 3}};
        hands.type("code", service.emailCodes[address].digits);
        pass(1s);
        closeByHand(MacWindowManager::GuestLinkPrompt);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        pass(5s);
    }

    const QString address = "robin@example.org";
};

} // namespace

TEST_F(DueWindow, ADeviceThatTheServiceRefusesGetsTheDoors)
{
    loseTheSession();
    service.troubles = {{.path = "/auth/device", .status = 403}};
    launchAndOpen();
    expectTheDoors();

    // The same holds when the sign-in window is the one to try.
    windows.showOnboardingWindow();
    windows.close(Auth);
    pass(61s, 5s);
    FirstRunCoordinator::shared().askForSignIn(false);
    windows.close(Onboarding);
    expectTheDoors();
}

TEST_F(DueWindow, ALockedKeyringLeadsToTheDoorsUntilItHasOpened)
{
    lockTheKeyring();
    launchAndOpen();
    expectTheDoors();
    EXPECT_EQ(world.keychain.timesAsked, 1);
    at(Auth).click(localized("auth_guest_title"));
    EXPECT_TRUE(at(Auth).waitFor(localized("auth_error_keychain")));
    EXPECT_TRUE(logged("device_auth_refused_provisional_id path=vm_skip_auth"));

    world.keychain.locked = false;
    FirstRunCoordinator::shared().open(Settings);
    pass(1s);
    EXPECT_EQ(openWindows(), "Settings");
    EXPECT_TRUE(isSignedIn() && VPNWidgetSnapshot::exists());
}

TEST_F(DueWindow, TheDoorsGiveWayToThePersonWhoReturnsWithAnOpenKeyring)
{
    lockTheKeyring();
    launchAndOpen();
    expectTheDoors();
    const auto comeBack = [this] {
        world.desktop.isActive = false;
        world.desktop.isActive = true;
        pass(1s);
    };
    world.keychain.timesAsked = 0;
    world.keychain.opensUnasked = true;
    for (int returns = 0; returns < 3; ++returns)
        comeBack();
    EXPECT_EQ(world.keychain.timesAsked, 1) << "it has asked all the same, and the answer was no";

    world.keychain.locked = false;
    comeBack();
    EXPECT_TRUE(isSignedIn() && windows.window(Main) && !windows.window(Auth));
}

TEST_F(DueWindow, AServiceOutOfReachLeadsToTheSetupAndSkippingThatToTheDoors)
{
    launchAndOpen();
    pass(2s);
    service.troubles = {{.silent = true}};
    loseTheSession();
    auto setup = at(InitSetup);
    at(Gate);
    closeByHand(Gate);
    ASSERT_TRUE(passUntil([&] { return setup.sees(localized("skip")); }));
    EXPECT_TRUE(setup.sees(localized("init_restricted_wait")) && setup.sees(localized("mac_init_connect_hint")));
    setup.click(localized("skip"));
    expectTheDoors();
}

TEST_F(DueWindow, NothingOpensBesideASignInWindowThatIsStillTrying)
{
    loseTheSession();
    service.troubles = {{.silent = true}};
    launch();
    at(Auth);
    Presence::open();
    EXPECT_EQ(openWindows(), "Auth");
}

TEST_F(DueWindow, AFirstSetupThatIsRefusedGivesWayAndComesBackAfterTheSignIn)
{
    Defaults::standard().remove("hasCompletedMacInitSetup");
    loseTheSession();
    service.troubles = {{.path = "/auth/device", .status = 403}};
    launchAndOpen();
    expectTheDoors();
    signInByCode("robin@example.org");
    at(InitSetup);
}

TEST_F(DueWindow, TheSetupSignsNobodyInWhoHasSignedOut)
{
    loseTheSession();
    ServiceChannelGate::markSignedOutDeliberately(true);
    launch();
    windows.showInitSetupWindow();
    expectTheDoors();
    EXPECT_TRUE(logged("silent_auth_refused_after_signout path=mac_init_setup"));
}

TEST_F(DueWindow, TheGateClosesWithTheLastWhoWaitsForIt)
{
    launchAndOpen();
    auto &manager = VPNManager::shared();
    const auto first = start(manager.createVPNConfiguration()), second = start(manager.createVPNConfiguration());
    at(Gate);
    first.cancel();
    pass(1s);
    EXPECT_EQ(openWindows(), "Main Gate");
    second.cancel();
    pass(1s);
    EXPECT_EQ(openWindows(), "Main");

    const auto third = start(manager.createVPNConfiguration());
    allowTheVPN();
    EXPECT_TRUE(passUntil([&] { return third.isDone(); }) && third.result());
}

TEST_F(DueWindow, WhoAllowsTheVPNInTheOnlyWindowIsConnected)
{
    launchAndOpen();
    at(Main).click(localized("tap_to_connect"));
    at(Gate);
    closeByHand(Main);
    allowTheVPN();
    EXPECT_TRUE(passUntil([] { return VPNManager::shared().status.get() == VPNStatus::connected; }));
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_FALSE(ended);
}

TEST_F(DueWindow, TheGateBlamesNobodyForAMissingVPNService)
{
    launchAndOpen();
    for (const auto *call : {"activate", "loadAll", "save"})
        world.vpn.failingCalls[call] = VPNError(VPNError::serviceUnavailable, "no such service");
    windows.showGateWindow();
    allowTheVPN();
    EXPECT_TRUE(at(Gate).waitFor(localized("sysext_required_message")));
    EXPECT_FALSE(at(Gate).sees(localized("vpn_gate_denied")));
}

TEST_F(DueWindow, TheGateBlamesNobodyForAFullDisk)
{
    launchAndOpen();
    world.vpn.failingCalls["save"] = VPNError(VPNError::storageFailed, "no space left");
    auto main = at(Main);
    main.click(localized("tap_to_connect"));
    auto gate = at(Gate);
    for (int tries = 0; tries < 2; ++tries) {
        gate.click(localized("vpn_gate_agree"));
        pass(1s);
        EXPECT_TRUE(gate.sees(localized("vpn_profile_not_stored")));
        EXPECT_FALSE(gate.sees(localized("vpn_gate_denied")));
    }
    closeByHand(Gate);
    pass(2s);
    EXPECT_TRUE(main.sees(localized("vpn_profile_not_stored")));
    EXPECT_FALSE(main.sees(localized("vpn_permission_required_title")));

    world.vpn.failingCalls.clear();
    windows.showGateWindow();
    allowTheVPN();
    pass(2s);
    EXPECT_FALSE(main.sees(localized("vpn_profile_not_stored")));
}

TEST_F(GuestPrompt, WithoutATrayItFollowsTheMainWindow)
{
    launch();
    pass(2s);
    EXPECT_EQ(openWindows(), "");
    auto prompt = at(MacWindowManager::GuestLinkPrompt);
    EXPECT_EQ(openWindows(), "Main GuestLinkPrompt");
    prompt.click(localized("apple_link_prompt_skip"));
    pass(5s);
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_FALSE(ended);
}

TEST_F(GuestPrompt, ItWaitsForTheLaunch)
{
    haveATray();
    launch();
    EXPECT_EQ(openWindows(), "");
    pass(2s);
    EXPECT_EQ(openWindows(), "GuestLinkPrompt");
}

TEST_F(GuestPrompt, ItNeverStandsBesideAnUnfinishedSetup)
{
    Defaults::standard().remove("hasCompletedMacInitSetup");
    launch();
    at(InitSetup);
    EXPECT_EQ(openWindows(), "InitSetup");
    EXPECT_FALSE(Defaults::standard().has("tavi.guestLinkPrompt.lastShownAt"));
}

TEST_F(GuestPrompt, ItSparesWhoHasLinkedSinceTheProfileWasStored)
{
    AuthIdentityCache::markLinked(false, false, true);
    haveATray();
    launch();
    pass(2s);
    EXPECT_EQ(openWindows(), "");
}

TEST_F(GuestPrompt, ItSparesWhoHasAddedAnAddressInTheSettings)
{
    auto &account = MacAccountModel::shared();
    account.editedEmail = address;
    account.saveEmail();
    pass(2s);
    service.troubles = {{.silent = true}};
    haveATray();
    launch();
    pass(2s);
    EXPECT_EQ(openWindows(), "");
}

TEST_F(GuestPrompt, ItClosesForWhoIsSafeThoughTheAnswerWasLost)
{
    launch();
    at(MacWindowManager::GuestLinkPrompt);
    service.troubles = {{.path = "/user/profile", .cutAfter = 0}};
    EXPECT_THROW(outcome(api::updateProfile({.email = address})), APIError);
    service.troubles = {};
    EXPECT_TRUE(outcome(api::fetchProfile()).hasEmailAuth);
    world.desktop.isActive = false;
    pass(1min, 5s);
    world.desktop.isActive = true;
    pass(1s);
    EXPECT_EQ(openWindows(), "Main");
}

TEST_F(GuestPrompt, AsTheOnlyWindowItEndsTheProgramOnlyWhenItIsClosedByHand)
{
    launch();
    const auto leaveOnlyThePrompt = [this] {
        at(MacWindowManager::GuestLinkPrompt);
        closeByHand(Main);
    };
    leaveOnlyThePrompt();
    at(MacWindowManager::GuestLinkPrompt).click(localized("apple_link_prompt_skip"));
    pass(1s);
    EXPECT_EQ(openWindows(), "Main");

    windows.showGuestLinkPromptWindow();
    leaveOnlyThePrompt();
    auto hands = askForCode();
    ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
    hands.type("code", service.emailCodes[address].digits);
    ASSERT_TRUE(passUntil([&] { return !windows.window(MacWindowManager::GuestLinkPrompt); }));
    pass(1s);
    EXPECT_EQ(openWindows(), "Main");

    // As if it had been linked elsewhere.
    windows.showGuestLinkPromptWindow();
    leaveOnlyThePrompt();
    CurrentAccount::shared().publish();
    pass(1s);
    EXPECT_EQ(openWindows(), "Main");

    EXPECT_FALSE(ended);
    windows.showGuestLinkPromptWindow();
    leaveOnlyThePrompt();
    closeByHand(MacWindowManager::GuestLinkPrompt);
    EXPECT_TRUE(passUntil([&] { return ended; }, Presence::lateTrayPatience));
}

TEST_F(GuestPrompt, WhoClosesItToReadTheMailFindsItAgainUntilTheySayNotNow)
{
    haveATray();
    launch();
    const auto comeBack = [this] {
        world.desktop.isActive = false;
        pass(1min, 5s);
        world.desktop.isActive = true;
        pass(1s);
        return openWindows();
    };
    auto hands = askForCode();
    ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
    closeByHand(MacWindowManager::GuestLinkPrompt);
    EXPECT_EQ(comeBack(), "GuestLinkPrompt");
    hands = at(MacWindowManager::GuestLinkPrompt);
    EXPECT_EQ(hands.focus(), "code");
    closeByHand(MacWindowManager::GuestLinkPrompt);
    // As after a quit.
    LastMailedCode::shared() = {};
    EXPECT_EQ(comeBack(), "GuestLinkPrompt");
    hands = at(MacWindowManager::GuestLinkPrompt);
    EXPECT_TRUE(hands.sees(localized("auth_code_sent_to", address)));
    hands.click(localized("apple_link_prompt_skip"));
    LastMailedCode::shared() = {};
    EXPECT_EQ(comeBack(), "");

    windows.showGuestLinkPromptWindow();
    service.troubles = {{.path = "/auth/request-code", .delay = 2}};
    hands = askForCode();
    pass(1s);
    hands.click(localized("apple_link_prompt_skip"));
    EXPECT_EQ(comeBack(), "") << "the code was on its way";
}

TEST_F(GuestPrompt, ItsDoorLeavesTheVPNAlone)
{
    launch();
    at(MacWindowManager::GuestLinkPrompt);
    service.troubles = {{.silent = true}};
    const auto hands = askForCode();
    EXPECT_TRUE(passUntil([&] { return hands.sees(localized("auth_error_service_unreachable")); }));
    EXPECT_EQ(openWindows(), "Main GuestLinkPrompt");
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(GuestPrompt, ACodeThatWasSentOutlivesIt)
{
    auto &other = service.accounts.ofIdentity(Accounts::email, address, {});
    other.isKnown = true;
    const auto survivor = other.profile.id;
    launch();
    closeWhileTheCodeIsChecked();
    EXPECT_EQ(userId(), survivor);
    EXPECT_EQ(events("account_switched").size(), 1);
}

TEST_F(GuestPrompt, WhoClosesItWhileTheCodeIsCheckedIsNotAskedForItAgain)
{
    launch();
    closeWhileTheCodeIsChecked();
    // As after a quit.
    LastMailedCode::shared() = {};
    EXPECT_FALSE(LastMailedCode::shared().get().isGood());
}

TEST_F(GuestPrompt, ItHearsOfALateSuccess)
{
    service.accounts.ofIdentity(Accounts::email, address, {}).isKnown = true;
    launch();
    auto hands = askForCode();
    ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
    service.troubles = {{.path = "/auth/verify-code", .delay = 14}};
    hands.type("code", service.emailCodes[address].digits);
    ASSERT_TRUE(passUntil([&] { return hands.sees(localized("auth_error_service_unreachable")); }));
    EXPECT_TRUE(passUntil([&] { return !windows.window(MacWindowManager::GuestLinkPrompt); }, 5s));
}

TEST_F(GuestPrompt, AnEndedTokenThatCannotBeRenewedKeepsTheGuestsAccount)
{
    const auto guest = userId();
    launch();
    auto hands = askForCode();
    ASSERT_TRUE(passUntil([&] { return hands.sees("code"); }));
    service.troubles = {{.path = "/auth/refresh", .status = 503}, {.path = "/auth/verify-code", .status = 401}};
    hands.type("code", service.emailCodes[address].digits);
    EXPECT_TRUE(passUntil([&] { return hands.sees(localized("auth_error_service_unreachable")); }));
    EXPECT_EQ(userId(), guest);
}
