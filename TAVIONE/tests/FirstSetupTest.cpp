// The gate of the permission and the first setup, in real windows.

#include "TAVICore/catalogue/VPNEntries.h"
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
