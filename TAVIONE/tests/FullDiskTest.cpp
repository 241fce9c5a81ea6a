// On a full disk nobody is signed out or in by the computer, and no two accounts are mixed. The keyring still reads
// then, but takes nothing, and neither do the settings.

#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/AccountStage.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/Doors.h"

namespace {

class FullDiskTest : public AccountStage {
protected:
    FullDiskTest()
    {
        auto &ann = service.accounts.ofIdentity(Accounts::email, "ann@example.org", {});
        ann.password = "secret";
        ann.isKnown = true;
    }

    /// Launches the application for a guest who has been here before, and lets a site past the tunnel.
    void begin()
    {
        launch();
        for (const auto *step : {"hasGivenDataConsent", "hasCompletedMacInitSetup", "tavi_did_auto_connect_once"})
            Defaults::standard().set(step, true);
        relaunch();
        outcome(doors::asGuest());
        pass(5s);
        ASSERT_TRUE(BypassSettingsManager::shared().addDomain("guest.example"));
        pass(5s);
    }
    void relaunch()
    {
        kill();
        launch();
        pass(5s);
    }
    void enterAsAnn() { outcome(doors::withPassword("ann@example.org", "secret")); }
    static bool isSignedIn() { return CurrentAccount::shared().isSignedIn(); }
    static QString user() { return CurrentAccount::shared().state->user.value_or(UserInfo()).email.value_or(""); }
};

} // namespace

TEST_F(FullDiskTest, WhoHasSignedOutStaysOutAndWhoHasSignedInStaysIn)
{
    begin();
    service.troubles = {{.path = "/vpn/bypass-settings", .status = 500}};
    BypassSettingsManager::shared().addDomain("late.example");
    pass(5s);
    fillDisk(true);
    signOut();
    pass(5s);
    service.troubles.clear();
    const int asked = service.asked("/vpn/bypass-settings");
    for (const bool isFull : {true, false, false}) {
        fillDisk(isFull);
        relaunch();
        EXPECT_FALSE(isSignedIn() || KeychainHelper::shared().getToken());
    }
    EXPECT_FALSE(lastSignedInUser());
    EXPECT_EQ(service.asked("/vpn/bypass-settings"), asked) << "the account may have newer ones by now";

    enterAsAnn();
    relaunch();
    EXPECT_EQ(user(), "ann@example.org");
}

TEST_F(FullDiskTest, WhatADiskKeepsThatFillsDuringASignOutGoesWithTheNextStart)
{
    begin();
    signOut();
    fillDisk(true);
    pass(5s);
    fillDisk(false);
    post(AppDidBecomeActive{});
    pass(5s);
    relaunch();
    for (QDirIterator files(qEnvironmentVariable("XDG_CONFIG_HOME"), QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const auto file = files.next();
        EXPECT_FALSE(Files::read(file).value_or("").contains("guest.example")) << qPrintable(file);
    }
}

TEST_F(FullDiskTest, WhoSignsInAfterAnUnfinishedSignOutStaysIn)
{
    for (const bool accountDeleted : {false, true}) {
        begin();
        signOut(accountDeleted);
        {
            const FullDisk forTheSettingsAlone;
            pass(5s);
            enterAsAnn();
            pass(5s);
            kill();
        }
        relaunch();
        EXPECT_EQ(user(), "ann@example.org") << accountDeleted;
        EXPECT_TRUE(isSignedIn()) << accountDeleted;
        signOut();
        pass(5s);
        kill();
    }
}

TEST_F(FullDiskTest, WhoHasDeletedTheAccountStaysOut)
{
    begin();
    fillDisk(true);
    signOut(true);
    pass(5s);
    for (const bool isFull : {true, false}) {
        fillDisk(isFull);
        relaunch();
        EXPECT_FALSE(isSignedIn() || KeychainHelper::shared().getToken());
    }
    EXPECT_FALSE(lastSignedInUser());
    enterAsAnn();
    relaunch();
    EXPECT_EQ(user(), "ann@example.org");
}

TEST_F(FullDiskTest, ATokenThatCantBeKeptEndsNoSession)
{
    begin();
    fillDisk(true);
    world.clock.jump(25h);
    for (int returns = 0; returns < 4; ++returns) {
        post(AppDidBecomeActive{});
        EXPECT_THROW(outcome(api::fetchProfile()), APIError);
        pass(31s, 1s);
        EXPECT_TRUE(isSignedIn());
    }
    fillDisk(false);
    EXPECT_EQ(outcome(api::fetchProfile()).id, lastSignedInUser());
}

TEST_F(FullDiskTest, NothingIsSentForASessionThatCantBeKept)
{
    begin();
    const auto guest = lastSignedInUser();
    fillDisk(true);
    try {
        enterAsAnn();
        ADD_FAILURE() << "there was no room";
    } catch (const KeychainRefused &) {
        EXPECT_EQ(authObstacleText(std::current_exception()), localized("auth_error_not_saved"));
    }
    EXPECT_EQ(outcome(api::fetchProfile()).id, guest);
    EXPECT_TRUE(BypassSettingsManager::shared().containsDomain("guest.example"));
    fillDisk(false);
    enterAsAnn();
    EXPECT_EQ(user(), "ann@example.org");
    EXPECT_EQ(keychain.read(SharedAuthKeychain::commonItem("probe")).status, KeychainStatus::NotFound);
}

TEST_F(FullDiskTest, ADiskThatFillsInTheMiddleOfASignInMixesNobody)
{
    begin();
    // A sign-in writes and removes two probes, then writes the token, and the account's number and name.
    for (const int room : {4, 5, 6}) {
        signOut(true);
        pass(6s);
        outcome(doors::asGuest());
        pass(5s);
        fillDisk(true);
        keychain.room = room;
        EXPECT_THROW(enterAsAnn(), KeychainRefused) << room;
        pass(5s);
        kill();
        fillDisk(false);
        launch();
        pass(5s);
        const auto owner = outcome(api::fetchProfile()).id;
        pass(5s);
        EXPECT_EQ(CurrentAccount::shared().state->user->id, owner) << room;
        EXPECT_EQ(lastSignedInUser(), owner) << room;
    }
}

TEST_F(FullDiskTest, AccountsJoinedElsewhereAreSwitchedOnceThereIsRoom)
{
    begin();
    ASSERT_TRUE(connect());
    service.accounts.merge(service.accounts.ofDevice(SharedAuthKeychain::getOrCreateDeviceId()),
                           *service.accounts.find(Accounts::email, "ann@example.org"));
    fillDisk(true);
    for (int returns = 0; returns < 2; ++returns) {
        outcome(api::fetchProfile());
        post(AppDidBecomeActive{});
        pass(31s, 1s);
    }
    const auto shownOnFullDisk = shown();
    fillDisk(false);
    EXPECT_EQ(shownOnFullDisk, VPNStatus::connected);
    post(AppDidBecomeActive{});
    pass(5s);
    EXPECT_EQ(user(), "ann@example.org");
}

TEST_F(FullDiskTest, NobodyIsAskedToUnlockTheKeyringForThatSwitch)
{
    begin();
    service.accounts.merge(service.accounts.ofDevice(SharedAuthKeychain::getOrCreateDeviceId()),
                           *service.accounts.find(Accounts::email, "ann@example.org"));
    service.troubles = {{.path = "/user/profile", .delay = 2}};
    post(MergeLeftOpen{});
    pass(1s);
    keychain.locked = keychain.refuses = true;
    pass(5s);
    EXPECT_EQ(keychain.timesAsked, 0);
    keychain.locked = false;
    post(AppDidBecomeActive{});
    pass(5s);
    EXPECT_EQ(user(), "ann@example.org");
}

TEST_F(FullDiskTest, SettingsThatWereNeverWrittenGoToNobodyElse)
{
    begin();
    service.troubles = {{.path = "/vpn/bypass-settings", .status = 500}};
    BypassSettingsManager::shared().addDomain("late.example");
    pass(5s);
    kill();
    {
        const FullDisk forTheSettingsAlone;
        launch();
        pass(5s);
        signOut();
        enterAsAnn();
        pass(5s);
        kill();
    }
    service.troubles = {{.silent = true}};
    relaunch();
    EXPECT_EQ(user(), "ann@example.org");
    EXPECT_FALSE(BypassSettingsManager::shared().containsDomain("guest.example"));
    service.troubles.clear();
    pass(60s, 1s);
    const auto &ann = *service.accounts.find(Accounts::email, "ann@example.org");
    EXPECT_FALSE(printJson(ann.bypass).contains("example"));
}
