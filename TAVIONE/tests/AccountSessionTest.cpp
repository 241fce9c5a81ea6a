#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/PartnerSession.h"
#include "TAVIONE/account/QRCodeScannerModel.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/DeviceSignIn.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/SignInFixture.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/Doors.h"

namespace {

class AccountSession : public SignInFixture {
protected:
    AuthResponse replyFor(const QString &email)
    {
        if (!service.accounts.find(Accounts::email, email))
            makeAccount(email, "secret");
        Call call{.body = {{"deviceId", email}}};
        return service.accounts.enter(*service.accounts.find(Accounts::email, email), call);
    }
    void complete(const AuthResponse &reply, AccountEpoch asked = {})
    {
        outcome(completeSignIn(reply, SignInWay::email, asked));
        drain();
    }

    int switches = 0;
    const Observation switching = observe<AccountIdentitySwitched>([this] { ++switches; });
};

} // namespace

TEST_F(AccountSession, AnUnusableOrOvertakenReplyChangesNothing)
{
    const AccountEpoch beforeAnn;
    const auto ann = replyFor("ann@example.org"), bob = replyFor("bob@example.org");
    complete(ann);

    EXPECT_THROW(complete(bob, beforeAnn), TaskCancelled);
    EXPECT_THROW(complete({.success = false, .token = bob.token, .user = bob.user}), APIError);
    EXPECT_THROW(complete({.user = bob.user}), APIError);
    EXPECT_THROW(complete({.token = "nobody's"}), APIError);
    world.keychain.locked = world.keychain.refuses = true;
    EXPECT_THROW(complete(bob), KeychainRefused);
    world.keychain.locked = false;

    EXPECT_EQ(KeychainHelper::shared().getToken(), ann.token);
    EXPECT_EQ(user().email, "ann@example.org");
    EXPECT_EQ(switches, 0);

    complete({.token = bob.token});
    EXPECT_EQ(user().email, "bob@example.org");
    EXPECT_EQ(switches, 1);
}

TEST_F(AccountSession, AfterAnExpiryTheSamePersonKeepsEverythingAndAnotherNothing)
{
    makeAccount("ann@example.org", "secret");
    makeAccount("bob@example.org", "secret");
    outcome(doors::withPassword("ann@example.org", "secret"));
    ASSERT_TRUE(connect());
    const auto annsConfig = storedPersonalConfig();
    Defaults::standard().set("speedTestHistory", "Ann's");

    CurrentAccount::shared().expire();
    EXPECT_FALSE(isSignedIn());
    outcome(doors::withPassword("ann@example.org", "secret"));
    pass(1s);
    EXPECT_TRUE(Defaults::standard().has("speedTestHistory"));
    EXPECT_EQ(status(), VPNStatus::connected);

    CurrentAccount::shared().expire();
    outcome(doors::withPassword("bob@example.org", "secret"));
    EXPECT_TRUE(passUntilShown(VPNStatus::disconnected));
    EXPECT_FALSE(Defaults::standard().has("speedTestHistory"));
    ASSERT_TRUE(storedPersonalConfig());
    EXPECT_NE(storedPersonalConfig(), annsConfig);
    EXPECT_TRUE(AuthIdentityCache::linkedEmail());
}

TEST_F(AccountSession, AReplacedTokenIsComparedUntilItsOwnerIsKnown)
{
    complete(replyFor("ann@example.org"));
    const auto replaceBy = [this](const QString &email) {
        KeychainHelper::shared().renewToken(replyFor(email).token);
        post(AuthTokenReplaced{});
        pass(5s);
    };
    replaceBy("ann@example.org");
    service.troubles = {{.path = "/user/profile", .status = 500}};
    replaceBy("bob@example.org");
    EXPECT_EQ(switches, 0);

    // The account's tab stores this when it has loaded the profile.
    KeychainHelper::shared().saveUserInfo(replyFor("bob@example.org").user->id, "bob@example.org", {});
    const AccountEpoch ofAnn;
    service.troubles.clear();
    for (int returns = 0; returns < 2; ++returns) {
        post(AppDidBecomeActive{});
        pass(1s);
    }
    EXPECT_EQ(switches, 1);
    EXPECT_EQ(user().email, "bob@example.org");
    EXPECT_EQ(KeychainHelper::shared().getLastLoggedInUserId(), user().id);
    EXPECT_FALSE(ofAnn.isCurrent());
}

TEST_F(AccountSession, WhoComesBackToAKeyringThatHasClosedItselfIsAskedForItsPasswordOnce)
{
    complete(replyFor("ann@example.org"));
    const auto token = *KeychainHelper::shared().getToken();
    auto &keychain = world.keychain;
    const auto comeBack = [&](bool isRefused) {
        if (isRefused)
            KeychainHelper::shared().renewToken("the next");
        drain();
        post(AppDidBecomeActive{});
        pass(1s);
        return std::exchange(keychain.timesAsked, 0);
    };
    EXPECT_EQ(comeBack(false), 0);
    keychain.locked = keychain.refuses = true;
    EXPECT_EQ(comeBack(false), 0);
    EXPECT_EQ(comeBack(true), 1);
    keychain.remembers = true;
    EXPECT_TRUE(KeychainHelper::shared().renewToken(token)) << "that lies there already";
    keychain.remembers = false;
    EXPECT_EQ(comeBack(true), 0) << "they have declined";

    keychain.locked = keychain.refuses = false;
    KeychainHelper::shared().renewToken("the last");
    drain();
    keychain.locked = true;
    for (const char *when : {"it has closed", "it was opened, and has closed again"}) {
        EXPECT_EQ(comeBack(true), 1) << when;
        EXPECT_FALSE(keychain.locked);
        keychain.locked = true;
    }
}

TEST_F(AccountSession, TheDeviceAsksForItsRowUntilItIsKnown)
{
    service.troubles = {{.path = "/device/register", .status = 500}};
    complete(replyFor("ann@example.org"));
    pass(5s);
    service.troubles.clear();
    const int failed = service.asked("/device/register");
    for (int returns = 0; returns < 2; ++returns)
        post(AppDidBecomeActive{});
    EXPECT_TRUE(passUntil([] { return CurrentDeviceRow::load().has_value(); }));
    EXPECT_EQ(service.asked("/device/register"), failed + 1);
}

TEST_F(AccountSession, AMergeCodeSignsInAlsoWhereTheServiceIsBlocked)
{
    complete(replyFor("ann@example.org"));
    QRCodeScannerModel entry;
    entry.codeText = outcome(api::generateMergeQR()).qrData;
    signOut();
    blockDirectWay();
    entry.submitCode();
    ASSERT_TRUE(passUntil(isSignedIn, 200s));
    EXPECT_EQ(user().email, "ann@example.org");
}

TEST_F(AccountSession, AnAppleIDIsLinkedOnlyToTheAccountThatWasMeant)
{
    IdentityProviders::shared().apple = []() -> Task<AppleCredential> { co_return {"ann@apple.example"}; };
    complete(replyFor("ann@example.org"));
    EXPECT_THROW(outcome(doors::linkApple(user().id + 1)), DoorError);
    EXPECT_FALSE(AuthIdentityCache::linkedApple());
    outcome(doors::linkApple(user().id));
    EXPECT_TRUE(AuthIdentityCache::linkedApple());
}

TEST_F(AccountSession, APartnersSessionEndsOnlyWhenItIsRefused)
{
    const_cast<BrandConfig &>(BrandConfig::current()).authMode = BrandAuthMode::partnerToken;
    PartnerSession::shared().requestLoginToken = []() -> Task<QString> { co_return "login"; };
    int expiries = 0;
    const auto watch = observe<AuthTokenExpired>([&] { ++expiries; });
    const auto renew = [this](QList<Trouble> troubles) {
        service.troubles = std::move(troubles);
        post(PartnerSessionRenewalNeeded{});
        post(PartnerSessionRenewalNeeded{});
        pass(120s, 2s);
    };
    renew({});
    EXPECT_TRUE(isSignedIn());
    EXPECT_EQ(service.asked("/auth/b2b-token"), 1);
    renew({{.path = "/auth/b2b-token", .silent = true}});
    EXPECT_EQ(expiries, 0);
    renew({{.path = "/auth/b2b-token", .status = 403}});
    EXPECT_EQ(expiries, 1);
}

TEST_F(AccountSession, OnlyWhoHasNoDoorOfTheirOwnIsSignedInSilently)
{
    using enum FirstRunCoordinator::WayIn;
    auto &device = DeviceSignIn::shared();
    const int askedBefore = service.asked("/auth/device");
    EXPECT_EQ(FirstRunCoordinator::wayIn(), firstSignIn);

    passSignInScreen();
    EXPECT_EQ(FirstRunCoordinator::wayIn(), silent);
    EXPECT_EQ(outcome(all<bool>({device.silentDeviceSignIn(), device.silentDeviceSignIn()})), QList({true, true}));
    EXPECT_EQ(service.asked("/auth/device"), askedBefore + 1);
    const auto guest = user().id;

    CurrentAccount::shared().expire();
    service.troubles = {{.path = "/auth/device", .silent = true}};
    EXPECT_FALSE(outcome(device.silentDeviceSignIn()));
    EXPECT_EQ(FirstRunCoordinator::wayIn(), silent);
    service.troubles = {{.path = "/auth/device", .status = 500}};
    EXPECT_FALSE(outcome(device.silentDeviceSignIn()));
    EXPECT_EQ(FirstRunCoordinator::wayIn(), paused);
    service.troubles.clear();
    EXPECT_TRUE(outcome(device.silentDeviceReauth()));
    EXPECT_EQ(user().id, guest);

    AuthIdentityCache::markLinked(true, false, false);
    CurrentAccount::shared().expire();
    EXPECT_EQ(FirstRunCoordinator::wayIn(), ownDoor);
    world.keychain.locked = true;
    EXPECT_EQ(FirstRunCoordinator::wayIn(), ownDoor);
    world.keychain.locked = false;

    signOut();
    EXPECT_EQ(FirstRunCoordinator::wayIn(), signedOutByChoice);
    EXPECT_FALSE(outcome(device.silentDeviceReauth()));
}

TEST_F(AccountSession, ASilentReplyAfterASignOutIsDropped)
{
    service.troubles = {{.path = "/auth/device", .delay = 2}};
    const auto signingIn = start(signInSilently());
    pass(1s);
    signOut();
    EXPECT_THROW(outcome<void>(signingIn), TaskCancelled);
    EXPECT_FALSE(KeychainHelper::shared().getToken());
    EXPECT_FALSE(storedPersonalConfig());
}
