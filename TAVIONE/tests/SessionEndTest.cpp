// Back after a session has expired or was ended, in real windows.

#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/FirstRunFixture.h"
#include "TAVIUIKit/account/IdentityLinks.h"

// Two expiries posted back to back must cost a single device sign-in. The baseline signIns is read
// after launch for that reason: if it is 1, the service must have been asked exactly 2 times at
// the end, neither 1 (no way back) nor 3 (one per message).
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
    // With the device sign-in answering 503 there is no unseen way back, so this expiry has to end
    // at the Auth window.
    service.troubles = {{.path = "/auth/device", .status = 503}};
    post(AuthTokenExpired{});
    at(Auth);
}

TEST_F(FirstRun, AMergeWhoseSessionHasEndedJoinsNothingUntilTheGuestIsBack)
{
    haveRunBefore();
    launch();
    const auto guest = userId();
    auto &robin = service.accounts.ofIdentity(Accounts::email, "robin@example.org", {});
    robin.password = "secret";
    robin.isKnown = true;
    // Called twice with the same arguments. The first call must throw and join nothing, the second
    // must succeed once the guest is signed in again.
    const auto merge = [this] {
        outcome(mergeAccounts(SignInWay::email, api::mergeWithEmail("robin@example.org", "secret", true)));
    };
    // The jump ages the session, and the 401 on refresh keeps it from being renewed, so the merge
    // meets a session that has ended.
    world.clock.jump(25h);
    service.troubles = {{.path = "/auth/refresh", .status = 401}};
    try {
        merge();
        ADD_FAILURE() << "it was told as done";
    } catch (const APIError &error) {
        EXPECT_EQ(error.kind, APIError::SessionGoneDuringCodeEntry);
    }
    pass(5s);
    EXPECT_TRUE(isSignedIn());
    EXPECT_EQ(userId(), guest);
    merge();
    EXPECT_EQ(userId(), robin.profile.id);
}

TEST_F(FirstRun, APersonComesBackByTheirDoorAndAnotherOneGetsNothingOfThem)
{
    agree();
    signInByCode("robin@example.org");
    ASSERT_TRUE(comesUpForThePerson());
    const auto robin = userId();
    // Serves as robin's mark in the store: it must survive an expiry followed by robin's own
    // return, and be gone after a sign-out.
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
    // For a user id of 7 this looks for "user-7:". The colon matters, since without it the config
    // of user 70 would pass as well.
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

TEST_F(FirstRun, AServiceThatRefusesEachNewTokenIsNotAskedForEver)
{
    haveRunBefore();
    launch();
    Presence::open();
    at(Main);
    const int signIns = service.asked("/auth/device");
    // The device sign-in goes through while other requests get a 401, so a new token is refused as
    // soon as it is used. Without a limit, each refusal would bring another sign-in.
    service.troubles = {{.path = "/auth/device"}, {.status = 401}};
    post(AuthTokenExpired{});
    // Twenty steps of one second give a repeating sign-in time to show itself in the count below.
    pass(20s, 1s);
    EXPECT_EQ(service.asked("/auth/device"), signIns + 1);
    EXPECT_EQ(openWindows(), "Auth");
}

TEST_F(FirstRun, TheNextAccountIsNotToldOfTheLastOnesTrouble)
{
    haveRunBefore();
    launch();
    vpn().deviceLimitBlock = DeviceLimitBlock{3, 4};
    vpn().showPersonalConfigSheet = true;
    vpn().connectGaveUp = true;
    signOut();
    drain();
    EXPECT_FALSE(vpn().deviceLimitBlock.get() || vpn().showPersonalConfigSheet || vpn().connectGaveUp);
}
