// The gate of the permission and the first setup, in real windows.

#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVIONE/popover/ConnectToggle.h"
#include "TAVIONE/tests/FirstRunFixture.h"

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

namespace {

/// Somebody who has just signed in on a new computer, by a door of their own.
class NewComputer : public FirstRun {
protected:
    /// The troubles begin with the setup.
    void signInBefore(const QList<Trouble> &troubles)
    {
        service.answered = [=, this, hasBegun = false]() mutable {
            if (service.asked("/auth/verify-code") && !std::exchange(hasBegun, true))
                service.troubles = troubles;
        };
        agree();
        signInByCode(address);
    }
    /// Gives the account more devices than it may have, so that the sign-in brings no configuration either.
    void crowdTheAccount()
    {
        auto &account = service.accounts.ofIdentity(Accounts::email, address, {});
        for (int i = 0; i < Accounts::deviceLimit; ++i) {
            Call call;
            call.body["deviceId"] = QString::number(i);
            service.accounts.enter(account, call);
        }
    }
    Hands expectTheMainWindowAndNoChannel()
    {
        auto main = at(Main);
        EXPECT_EQ(openWindows(), "Main");
        EXPECT_TRUE(isSetUp() && isSignedIn());
        EXPECT_TRUE(events("bundle_active").isEmpty());
        return main;
    }

    const QString address = "robin@example.org";
};

} // namespace

TEST_F(NewComputer, ARefusedConfigurationIsToldByTheFirstConnectAndCallsForNoChannel)
{
    service.lendServiceAccount();
    crowdTheAccount();
    signInBefore({});
    auto main = expectTheMainWindowAndNoChannel();
    main.click(localized("tap_to_connect"));
    EXPECT_TRUE(passUntil([&] { return main.sees(localizedCount("device_limit_body_format", 6, 5)); }));
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(NewComputer, AServiceInMaintenanceIsNoBlockedNetwork)
{
    service.lendServiceAccount();
    crowdTheAccount();
    signInBefore({{.path = "/vpn/config", .status = 503}});
    auto main = expectTheMainWindowAndNoChannel();
    main.click(localized("tap_to_connect"));
    EXPECT_TRUE(passUntil([&] { return main.sees(localized("server_unavailable")); }));
    EXPECT_TRUE(world.vpn.starts.isEmpty());
}

TEST_F(NewComputer, SlowAnswersDoNotOutlastTheOwnTunnel)
{
    signInBefore({{.delay = 6}});
    expectTheMainWindowAndNoChannel();
    EXPECT_TRUE(comesUpForThePerson());
}

TEST_F(NewComputer, ATunnelThatThePersonRaisesEndsAStuckSetup)
{
    crowdTheAccount();
    signInBefore({{.silent = true}});
    auto setup = at(InitSetup);
    ASSERT_TRUE(passUntil([&] { return setup.sees(localized("mac_init_connect_hint")); }));

    service.troubles.clear();
    const auto &account = *service.accounts.find(Accounts::email, address);
    service.accounts.removeDevice(account, service.accounts.devicesOf(account).first().id);
    start(VPNManager::shared().connect());
    at(Main);
    EXPECT_EQ(openWindows(), "Main");
    EXPECT_TRUE(isSetUp() && comesUpForThePerson());
}

TEST_F(NewComputer, ARefusalThroughTheChannelEndsIt)
{
    crowdTheAccount();
    blockTheService();
    agree();
    signInByCode(address);
    auto main = at(Main);
    EXPECT_TRUE(isSetUp());
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    main.click(localized("tap_to_connect"));
    EXPECT_TRUE(passUntil([&] { return main.sees(localizedCount("device_limit_body_format", 6, 5)); }));
    pass(10s);
    EXPECT_EQ(world.vpn.status(), TunnelStatus::disconnected);
    const auto &vpn = VPNManager::shared();
    EXPECT_FALSE(vpn.showPersonalConfigSheet || vpn.showConnectFailedSheet);
}
