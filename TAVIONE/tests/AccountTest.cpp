/*
 * Runs the account features against a service that the tests control, from signing in and merging
 * by code to linking, renaming and deletion. A test first shapes the service's accounts and the
 * troubles its paths should show, then drives a model or a window and waits for the outcome. Many
 * of the cases are about timing: an answer is held back while the person signs out, closes a
 * window or becomes somebody else. What counts then is whose account is signed in, what message is
 * shown and what the service still holds.
 */
#include "Platform/defaults/Defaults.h"
#include "Platform/json/Json.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountCaches.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/content/ContentAPI.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVIONE/account/CabinetLinksSettings.h"
#include "TAVIONE/account/MacAccountModel.h"
#include "TAVIONE/account/QRCodeGeneratorModel.h"
#include "TAVIONE/account/QRCodeScannerModel.h"
#include "TAVIONE/shell/AppMessages.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/AuthAdapter.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/ConnectionTest.h"
#include "TAVIUIKit/account/AccountMergeModel.h"
#include "TAVIUIKit/messages/MacFeedbackCenter.h"
#include "TAVIUIKit/testing/Hands.h"

namespace {

// Two device names recur: "here" is the device under test and "elsewhere" stands for the other
// account. A merge has worked when the stored user id turns into the other account's id.
class AccountTest : public ConnectionTest {
protected:
    AccountTest()
    {
        // The result is dropped, so the call matters just for bringing the shared adapter into
        // being before a test signs in.
        AuthAdapter::shared();
        IdentityProviders::shared().google = []() -> Task<QString> { co_return "robin@google.example"; };
    }

    /// Somebody's account on another device; this one stays as it is.
    void createElsewhere(const Accounts::Identity &identity, const QString &name, const QString &password = {})
    {
        // This leaves the app signed in as the other account. Tests use that to make a merge code
        // in its name, then sign in as "here" before they go on.
        signIn([&] { return api::authWithDevice("elsewhere", "Phone", "ios"); });
        auto &account = service.accounts.ofDevice("elsewhere");
        Accounts::link(account, identity, name);
        account.password = password;
        other = account.profile.id;
    }
    // The request comes as a function, not as a running task, so that it is made after the
    // sign-out. The epoch is taken between the two and thus stands for the state in which the
    // request was asked.
    void signIn(const std::function<Task<AuthResponse>()> &request)
    {
        signOut();
        const AccountEpoch asked;
        await(completeSignIn(await(request()), SignInWay::device, asked));
        settle();
    }
    void signInAsGuest()
    {
        signIn([] { return api::authWithDevice("here", "Desk", "macos"); });
    }
    // The address is attached directly at the service after the sign-in, so no request of the app
    // carries it.
    void signInWithEmail()
    {
        signInAsGuest();
        Accounts::link(service.accounts.ofDevice("here"), Accounts::email, "own@example.org");
    }
    // Without a stored id this is 0, as `other` is before createElsewhere() has run. Comparing the
    // two says something only after that call.
    static qint64 user() { return SharedAuthKeychain::bestUserId().value_or(0); }

    qint64 other = 0;
};

} // namespace

TEST(MergeCode, IsAShortCodeATokenOrALink)
{
    // Blanks, line breaks and dashes around the groups don't matter for a short code, which ends
    // up in capitals. Twelve letters are still a short code, while thirteen ("abcdefghij\nklm"
    // without its break) are a token, and a token keeps its case and its hyphen. In a link the
    // token wins over the code, "%2B" is decoded to "+", an empty token gives way to the code, and
    // "TOKEN" in capitals isn't recognised, which leaves the result empty.
    const std::pair<QString, MergeCode> cases[] = {
        {" tavi-ab2c-def3-ghj4\n", {.shortCode = "TAVI-AB2C-DEF3-GHJ4"}},
        {"tavi ab2c def3 ghj4", {.shortCode = "TAVI-AB2C-DEF3-GHJ4"}},
        {"TAVI - AB2C – DEF3GHJ4", {.shortCode = "TAVI-AB2C-DEF3-GHJ4"}},
        {"abcd efgh ijkl", {.shortCode = "ABCDEFGHIJKL"}},
        {"abcdefghij\nklm", {.token = "abcdefghijklm"}},
        {"abcdefghijkl", {.shortCode = "ABCDEFGHIJKL"}},
        {"abcdefghijkl-m", {.token = "abcdefghijkl-m"}},
        {"tavi://merge?code=x&token=aB%2Bc", {.token = "aB+c"}},
        {"https://example.org/m?token=&code=ab", {.shortCode = "AB"}},
        {"https://example.org/m?TOKEN=a", {}},
    };
    // Whole results are compared, so the field that a case leaves out has to be empty too.
    for (const auto &[typed, code] : cases)
        EXPECT_TRUE(parseMergeCode(typed) == code) << qPrintable(typed);
}

TEST_F(AccountTest, ACodeMergesTwoAccountsEvenWhenItsScreenCloses)
{
    createElsewhere(Accounts::email, "robin@example.org");
    // Made while the other account is signed in, so its code stands for that account. The model
    // asks for a code by itself when it is created.
    QRCodeGeneratorModel shown;
    ASSERT_TRUE(waitUntil([&] { return !shown.isLoading(); }));
    EXPECT_EQ(shown.timeLeft(), "30:00");
    signInAsGuest();

    auto entry = std::make_unique<QRCodeScannerModel>();
    // Lower case checks that the typed code is normalised before it is sent.
    entry->codeText = shown.shortCode().toLower();
    entry->submitCode();
    ASSERT_TRUE(waitUntil([&] { return entry->phase() == QRCodeScannerModel::Preview; }));
    EXPECT_EQ(entry->targetAccount(), "robin@example.org");
    // The field changes after the preview. The merge has to go by the code that was previewed, not
    // by what the field holds now.
    entry->codeText = "another";
    entry->confirmMerge();
    // The model is gone before the merge has been answered, so the merge must not depend on it to
    // finish and to store the new user.
    entry.reset();
    EXPECT_TRUE(waitUntil([&] { return user() == other; }));

    // An hour is past the 30 minutes that a fresh code shows.
    world.clock.jump(1h);
    EXPECT_EQ(shown.life(), QRCodeGeneratorModel::Expired);

    // A clock that runs ahead finds every code expired.
    service.troubles = {{.path = "/auth/qr/generate", .delay = 1}};
    shown.refreshCode();
    // The first request came from creating the model, the second from the refresh. Waiting for it
    // makes sure that the clock jumps while the answer is still held back.
    ASSERT_TRUE(waitUntil([&] { return service.asked("/auth/qr/generate") == 2; }));
    world.clock.jump(1h);
    world.advance(1s);
    ASSERT_TRUE(waitUntil([&] { return !shown.isLoading(); }));
    // With a clock that can't be relied on, the model says that it doesn't know instead of calling
    // a new code expired.
    EXPECT_EQ(shown.life(), QRCodeGeneratorModel::Unknown);
}

TEST_F(AccountTest, ThePreviewNamesAccountsThatHaveOnlyAGoogleAddress)
{
    createElsewhere(Accounts::google, "kim@google.example");
    QRCodeScannerModel entry;
    // The code is made before signInAsGuest(), while the Google account is still signed in;
    // afterwards it would stand for the guest itself.
    entry.codeText = await(api::generateMergeQR()).qrData;
    signInAsGuest();
    Accounts::link(service.accounts.ofDevice("here"), Accounts::google, "robin@google.example");
    // The address was linked behind the app's back, so a profile cached at sign-in could lack it.
    // Without the cache, the source's name has to be fetched.
    UserProfileCache::clear();
    entry.submitCode();
    ASSERT_TRUE(waitUntil([&] { return entry.phase() == QRCodeScannerModel::Preview; }));
    EXPECT_EQ(entry.sourceAccount(), "robin@google.example");
    // The person's own account is named by its Google address, but the code's account gets a
    // general wording although it has such an address as well.
    EXPECT_EQ(entry.targetAccount(), localized("link_code_account_of_code"));
}

TEST_F(AccountTest, ACodeMergesNoAccountButThePreviewedOne)
{
    createElsewhere(Accounts::email, "robin@example.org");
    QRCodeScannerModel entry;
    entry.codeText = await(api::generateMergeQR()).qrData;
    signInAsGuest();
    entry.submitCode();
    ASSERT_TRUE(waitUntil([&] { return entry.phase() == QRCodeScannerModel::Preview; }));
    // Somebody else signs in between the preview and the confirmation. The preview was about the
    // account of "here", so confirming must fail and not join the third one.
    signIn([] { return api::authWithDevice("third", "Desk", "macos"); });
    entry.confirmMerge();
    EXPECT_TRUE(waitUntil([&] { return entry.phase() == QRCodeScannerModel::Failure; }));
    EXPECT_NE(user(), other);
}

TEST_F(AccountTest, AGoogleAccountOfItsOwnIsMergedOnlyWhenThePersonAgrees)
{
    createElsewhere(Accounts::google, "robin@google.example");
    signInWithEmail();
    const qint64 own = user();
    AccountMergeModel links;
    // The Google address belongs to the other account, so linking it can't just succeed and ends
    // in a question. The helper returns once that question is up.
    const auto ask = [&] {
        links.linkGoogle();
        return waitUntil([&] { return !links.mergeQuestion().isEmpty(); });
    };
    ASSERT_TRUE(ask());
    // settle() lets the dismissal take effect as a refusal, so the confirmation that follows has
    // nothing left to agree to.
    links.dismissQuestion();
    settle();
    links.confirmMerge();
    drain();
    EXPECT_EQ(user(), own);
    EXPECT_FALSE(links.google().isBusy);

    ASSERT_TRUE(ask());
    // Here the confirmation follows the dismissal directly and still counts. A dismissal must
    // therefore not drop the question at once, but only when pending work has run without a
    // confirmation.
    links.dismissQuestion();
    links.confirmMerge();
    ASSERT_TRUE(waitUntil([&] { return !links.linkSuccess.isEmpty(); }));
    EXPECT_EQ(user(), other);
    EXPECT_TRUE(waitUntil([&] { return links.google().isLinked; }));
}

TEST_F(AccountTest, ASecondMergeIsAskedForOnlyOnceTheFirstHasEnded)
{
    const auto emailQuestion = localized("merge_email_confirm_message"),
               googleQuestion = localized("merge_google_confirm_message");
    createElsewhere(Accounts::google, "robin@google.example");
    // A third account, known by email and password, gives the page a second merge to ask about
    // besides the Google one.
    auto &kim = service.accounts.ofIdentity(Accounts::email, "kim@example.org", {});
    kim.password = "secret";
    kim.isKnown = true;
    signInWithEmail();
    AccountMergeModel links;
    const auto askBoth = [&] {
        // The delay makes the Google link, though begun first, answer after the email merge, so
        // the email question is the first to show.
        service.troubles = {{.path = "/auth/link-google", .delay = 1}};
        links.linkGoogle();
        links.emailMergeInput = "kim@example.org";
        links.passwordMergeInput = "secret";
        links.submitEmailMerge();
        EXPECT_TRUE(waitUntil([&] { return !links.mergeQuestion().isEmpty(); }));
        // The Google answer arrives in these two seconds and has to wait behind the open question.
        pass(2s);
        EXPECT_EQ(links.mergeQuestion(), emailQuestion);
        links.dismissQuestion();
        // Nothing is asked right after the dismissal, because it isn't settled yet whether it was
        // a refusal. The waiting question must not flash up in between.
        EXPECT_EQ(links.mergeQuestion(), "");
    };
    askBoth();
    drain();
    EXPECT_EQ(links.mergeQuestion(), googleQuestion) << "the first was declined";
    // A sign-out drops the waiting question, as it concerned the account that has left.
    signOut();
    drain();
    EXPECT_EQ(links.mergeQuestion(), "");

    signInWithEmail();
    askBoth();
    // askBoth() ends with a dismissal and nothing has run since, so this still agrees to the email
    // merge.
    links.confirmMerge();
    ASSERT_TRUE(waitUntil([&] { return links.linkSuccess == localized("merge_email_merged"); }));
    pass(1s);
    EXPECT_EQ(links.mergeQuestion(), "") << "which would lie over the message";
    // Clearing the success message is what lets the Google question appear.
    links.linkSuccess.clear();
    EXPECT_EQ(links.mergeQuestion(), googleQuestion);
    links.dismissQuestion();
    links.confirmMerge();
    ASSERT_TRUE(waitUntil([&] { return links.linkSuccess == localized("merge_accounts_merged"); }));
    // After both merges the two identities have to lead to one account, the one that is signed in.
    for (const auto &[identity, name] :
         {std::pair(Accounts::google, "robin@google.example"), {Accounts::email, "kim@example.org"}})
        EXPECT_EQ(service.accounts.find(identity, name)->profile.id, user());
}

TEST_F(AccountTest, ALinkToAnAccountThatWasJoinedElsewhereLetsThePageShowThatOne)
{
    createElsewhere(Accounts::email, "robin@example.org");
    signInAsGuest();
    // The service joins the accounts without telling the app, which still holds the guest's id
    // until an answer shows otherwise.
    service.accounts.merge(service.accounts.ofDevice("here"), service.accounts.ofDevice("elsewhere"));
    AccountMergeModel links;
    links.linkGoogle();
    // Waiting for either outcome lets a failed link show up in the comparison below instead of as
    // a bare timeout.
    ASSERT_TRUE(waitUntil([&] { return !links.linkSuccess.isEmpty() || !links.linkError.isEmpty(); }));
    EXPECT_EQ(links.linkSuccess, localized("merge_google_linked"));
    EXPECT_TRUE(waitUntil([&] { return user() == other && links.google().isLinked; }));
}

TEST_F(AccountTest, ALinkIsToldBeforeTheProfileIsThere)
{
    signInAsGuest();
    // The profile request stays without any answer, so the success can come just from the reply to
    // the link itself.
    service.troubles = {{.path = "/user/profile", .silent = true}};
    AccountMergeModel links;
    links.openEmailSheet();
    links.linkGoogle();
    EXPECT_TRUE(waitUntil([&] { return links.linkSuccess == localized("merge_google_linked"); }));
    // The sheet for the email merge was open before. A finished Google link must not close it.
    EXPECT_TRUE(links.showEmailMergeSheet) << "which is another link";
}

TEST_F(AccountTest, AProfileFromBeforeALinkDoesNotDenyItNorLoseTheOthers)
{
    signInWithEmail();
    AccountMergeModel links;
    links.appear();
    MacAccountModel account;
    account.setShown(true);
    // Both models need a profile from before the link, since the service refuses to give a new one
    // from here on.
    ASSERT_TRUE(waitUntil([&] { return links.hasProfile() && !account.isLoading(); }));
    service.troubles = {{.path = "/user/profile", .status = 503}};
    links.linkGoogle();
    ASSERT_TRUE(waitUntil([&] { return !links.linkSuccess.isEmpty() && !links.google().isBusy; }));
    // Google counts as linked because the link was answered, and email stays linked from the older
    // profile. Neither may be lost when the reload fails with 503.
    EXPECT_TRUE(links.google().isLinked);
    EXPECT_TRUE(links.email().isLinked);
    account.closeMerge();
    // The account tab has its own model, which has to list both identities too: the email address
    // and the new Google one.
    EXPECT_EQ(account.identities().size(), 2);
}

TEST_F(AccountTest, WhoseSessionEndsDuringALinkIsToldUnlessTheyLeave)
{
    SharedAuthKeychain::setAppPrefix("com.tavione.vpn");
    for (const bool leaves : {false, true}) {
        signInAsGuest();
        service.troubles = {{.path = "/auth/link-google", .silent = true}};
        AccountMergeModel links;
        links.linkGoogle();
        // The service's count runs on across the two rounds: `leaves` adds 0 in the first and 1 in
        // the second, so 1 and then 2 requests are expected.
        ASSERT_TRUE(waitUntil([&] { return service.asked("/auth/link-google") == 1 + leaves; }));
        // The link is never answered, so it is the end of the session that has to free the page.
        // An expired session is explained, whereas a person who signs out needs no message.
        leaves ? signOut() : CurrentAccount::shared().expire();
        settle();
        EXPECT_EQ(links.linkError, leaves ? QString() : localized("email_code_session_gone"));
        EXPECT_FALSE(links.google().isBusy);
        service.troubles.clear();
    }
}

TEST_F(AccountTest, WithoutAProfileNothingIsCalledUnlinked)
{
    signInAsGuest();
    Accounts::link(service.accounts.ofDevice("here"), Accounts::google, "robin@google.example");
    // With the cache emptied and the profile failing, the page knows nothing about links. It has
    // to say that, as "not linked" would be false here: Google is linked.
    UserProfileCache::clear();
    service.troubles = {{.path = "/user/profile", .status = 503}};
    Hands hands(MacWindowManager::shared().show(MacWindowManager::Settings));
    hands.click(localized("merge_tab"));
    ASSERT_TRUE(hands.waitFor(localized("unable_load_profile")));
    EXPECT_FALSE(hands.sees(localized("merge_not_linked")) || hands.sees(localized("merge_link_button")));
    service.troubles.clear();
    hands.click(localized("retry"));
    EXPECT_TRUE(hands.waitFor("robin@google.example"));
}

TEST_F(AccountTest, AnEmailAccountIsLinkedInTheSettings)
{
    // The blanks around the password belong to it. They tell apart a field that is trimmed, as the
    // address is, from one that must not be.
    createElsewhere(Accounts::email, "robin@example.org", " secret ");
    signInWithEmail();
    // The account's own email sign-in is taken away and a Google one put in its place, so that the
    // page offers to link an email address.
    service.accounts.ofDevice("here").profile.hasEmailAuth = false;
    Accounts::link(service.accounts.ofDevice("here"), Accounts::google, "own@google.example");
    Hands hands(MacWindowManager::shared().show(MacWindowManager::Settings));
    hands.click(localized("merge_tab"));
    hands.click("link " + localized("merge_email_row_title"));
    hands.type(localized("email_field"), " robin@example.org");
    // The blank at the end is still missing, so the first attempt is refused. Typing a single
    // blank later adds it to the field and makes the password " secret ".
    hands.type(localized("password_field"), " secret");
    hands.press(Qt::Key_Return);
    drain();
    EXPECT_EQ(service.asked("/auth/login"), 0) << "a key must not join two accounts";
    hands.click(localized("merge_email_submit"));
    ASSERT_TRUE(hands.waitFor(localized("auth_error_wrong_credentials")));
    hands.click(localized("ok"));
    // The message has to be gone before typing goes on in the form beneath it.
    ASSERT_TRUE(waitUntil([&] { return !hands.sees(localized("ok")); }));
    hands.type(localized("password_field"), " ");
    hands.click(localized("merge_email_submit"));
    hands.click(localized("merge_merge_button"));
    EXPECT_TRUE(hands.waitFor(localized("merge_email_merged")));
    EXPECT_EQ(user(), other);
}

TEST_F(AccountTest, TheTabSavesANameAndSaysWhyItCouldNot)
{
    signInAsGuest();
    auto &account = MacAccountModel::shared();
    service.troubles = {{.path = "/user/profile", .delay = 2}};
    account.setShown(true);
    ASSERT_TRUE(waitUntil([&] { return account.devices()->count() == 1; }));
    drain();
    service.troubles = {{.path = "/user/profile", .status = 500}};
    account.editName();
    account.editedName = " Robin ";
    // A refused save keeps the field open together with the reason, so that the text can be
    // corrected or sent again.
    account.saveName();
    ASSERT_TRUE(waitUntil([&] { return !account.isSavingProfile; }));
    EXPECT_TRUE(account.isEditingName && !account.profileError.isEmpty());

    // One round fails with 500 and one succeeds, as an empty status means no error. In both, the
    // window closes during the save and a new edit begins, and the late result must neither close
    // that field nor put an error on it.
    for (const auto status : {std::optional(500), std::optional<int>()}) {
        service.troubles = {{.path = "/user/profile", .delay = 1, .status = status}};
        account.editedName = " Robin ";
        account.saveName();
        post(SettingsWindowClosed{});
        ASSERT_TRUE(waitUntil([&] { return !account.isEditingName; }));
        account.editName();
        ASSERT_TRUE(passUntil([&] { return !account.isSavingProfile; }));
        EXPECT_TRUE(account.isEditingName) << "the next visit's field";
        EXPECT_EQ(account.profileError, "");
    }

    const Hands main(MacWindowManager::shared().show(MacWindowManager::Main));
    service.troubles.clear();
    account.editedName = " Robin ";
    account.saveName();
    ASSERT_TRUE(waitUntil([&] { return !account.isSavingProfile; }));
    EXPECT_TRUE(main.sees("Robin"));
    // Longer than the longest delay used above, which is 2, so that a late answer would show here
    // if it put back an older name.
    pass(3s);
    EXPECT_EQ(account.name(), "Robin");
    EXPECT_EQ(account.profileError, "");

    // Who types on while it is being saved still sees why it wasn't, and keeps the new text when it was.
    for (const auto status : {std::optional(500), std::optional<int>()}) {
        service.troubles = {{.path = "/user/profile", .delay = 1, .status = status}};
        account.editName();
        account.editedName = "Kim";
        account.saveName();
        account.editedName = "Kimb";
        ASSERT_TRUE(passUntil([&] { return !account.isSavingProfile; }));
        EXPECT_TRUE(account.isEditingName);
        EXPECT_EQ(account.editedName, "Kimb");
        // With 500 there is a status and the error must not be empty; without one it must be. In
        // both rounds "Kimb" stays in the open field, though "Kim" was what was sent.
        EXPECT_EQ(account.profileError.isEmpty(), !status);
    }

    account.signOut();
    drain();
    EXPECT_FALSE(account.hasProfile());
    EXPECT_EQ(account.devices()->count(), 0);
}

TEST_F(AccountTest, AFailedRemovalOfADeviceIsToldToWhoIsLooking)
{
    signInAsGuest();
    auto &windows = MacWindowManager::shared();
    auto &account = MacAccountModel::shared();
    // The window is closed during each removal. In the first round it is opened again before the
    // answer, in the second only after it, when the error is no longer told.
    for (const bool isLooking : {true, false}) {
        windows.show(MacWindowManager::Settings);
        service.troubles = {{.path = "/user/devices/gone", .delay = 2, .status = 500}};
        account.devices()->remove("gone");
        windows.close(MacWindowManager::Settings);
        drain();
        if (isLooking)
            windows.show(MacWindowManager::Settings);
        ASSERT_TRUE(passUntil([&] { return !account.devices()->isRemoving(); }));
        windows.show(MacWindowManager::Settings);
        drain();
        // When somebody is looking, the error isn't empty, so false is compared with true;
        // otherwise it is true with false. The two must differ in both rounds.
        EXPECT_NE(account.devices()->property("actionError").toString().isEmpty(), isLooking);
        windows.close(MacWindowManager::Settings);
    }
}

TEST_F(AccountTest, ADeletionRetiresTheDeviceButNeverTouchesTheNextPerson)
{
    signInAsGuest();
    const QString device = SharedAuthKeychain::getOrCreateDeviceId();
    auto &account = MacAccountModel::shared();
    service.troubles = {{.path = "/user/account", .delay = 2}};
    // Returns once the request has reached the service, so that what a test does next falls into
    // the 2 seconds before the answer.
    const auto deleteAccount = [&] {
        const int asked = service.asked("/user/account");
        account.deleteAccount();
        return waitUntil([&] { return service.asked("/user/account") > asked; });
    };
    ASSERT_TRUE(deleteAccount());
    // Another person signs in while the deletion is on its way. Its answer may then change neither
    // the user nor the device id.
    createElsewhere(Accounts::email, "robin@example.org");
    pass(3s);
    EXPECT_EQ(user(), other);
    EXPECT_EQ(SharedAuthKeychain::getOrCreateDeviceId(), device);

    ASSERT_TRUE(deleteAccount());
    // The session ends before the answer, but nobody else has signed in, so the deletion still has
    // to retire the device and give it a new id.
    CurrentAccount::shared().expire();
    ASSERT_TRUE(passUntil([] { return !lastSignedInUser(); }));
    EXPECT_NE(SharedAuthKeychain::getOrCreateDeviceId(), device);
    EXPECT_FALSE(isDeviceSignedOutOfAccount());
}

TEST_F(AccountTest, AFailedDeletionIsToldUntilItIsAcknowledgedAndEditsGoWithTheWindow)
{
    signInAsGuest();
    auto &account = MacAccountModel::shared();
    auto &messages = MacFeedbackCenter::shared();
    // Only a 500 is a plain failure. In the other cases the deletion may have happened, so the
    // title says that no answer came.
    const std::pair<Trouble, const char *> cases[]{
        {{.status = 500}, "delete_account_failed"},
        // A proxy had no answer for us.
        {{.status = 502}, "delete_account_unanswered"},
        {{.status = 504}, "delete_account_unanswered"},
        {{.status = 524}, "delete_account_unanswered"},
        {{.cutAfter = 0}, "delete_account_unanswered"},
        // The service has deleted it, and refuses the session now.
        {{.status = 401}, "delete_account_unanswered"},
    };
    // Taken by value, because the path and the delay are filled in for each case.
    for (auto [trouble, title] : cases) {
        trouble.path = "/user/account";
        trouble.delay = 2;
        service.troubles = {trouble};
        account.editName();
        account.editedName = account.profileError = "left over";
        account.deleteAccount();
        post(SettingsWindowClosed{});
        drain();
        EXPECT_TRUE(!account.isEditingName && account.editedName.isEmpty() && account.profileError.isEmpty());

        // The answer comes while the window is closed. The message has to wait for the next visit,
        // even when the session has expired as well.
        pass(10s);
        if (trouble.status == 401)
            CurrentAccount::shared().expire();
        account.setShown(true);
        drain();
        ASSERT_TRUE(messages.current());
        EXPECT_EQ(messages.current()->title, localized(title));
        EXPECT_FALSE(account.isDeleting);
        // Without this, the next round would find the message of the round before.
        messages.dismissCurrent();
    }
}

TEST_F(AccountTest, OnlyTheAccountThatIsShownIsDeletedNotTheOneThatItWasJoinedWithElsewhere)
{
    auto &account = MacAccountModel::shared();
    auto &messages = MacFeedbackCenter::shared();
    for (const bool hasFailedToCompare : {false, true}) {
        createElsewhere(Accounts::email, "robin@example.org");
        signInAsGuest();
        account.setShown(true);
        ASSERT_TRUE(waitUntil([&] { return account.hasProfile() && !account.isLoading(); }));
        // The tab still shows the guest's profile, while at the service its session now leads to
        // the joined account. A deletion sent now would hit an account that the person hasn't
        // seen.
        service.accounts.merge(service.accounts.ofDevice("here"), service.accounts.ofDevice("elsewhere"));
        setTokenInQuestion(hasFailedToCompare);
        account.deleteAccount();
        // Opens the confirmation for the account on show. It has to be withdrawn when another
        // account takes its place.
        account.requestAccountDeletion();
        const auto joined = QString::number(other);
        ASSERT_TRUE(waitUntil([&] { return messages.current() && account.id() == joined; }));
        EXPECT_EQ(messages.current()->message, localized("delete_account_joined"));
        EXPECT_TRUE(service.accounts.find(Accounts::email, "robin@example.org"));
        EXPECT_FALSE(account.showDeleteAccountConfirmation) << "it was asked of the other account";
        messages.dismissCurrent();

        ASSERT_TRUE(waitUntil([&] { return !account.isDeleting && !isTokenInQuestion(); }));
        // By now the tab shows the joined account, so the same call deletes it.
        account.deleteAccount();
        ASSERT_TRUE(waitUntil([] { return !lastSignedInUser(); }));
        EXPECT_FALSE(service.accounts.find(Accounts::email, "robin@example.org"));
    }
}

TEST_F(AccountTest, WhoDeletesWhileJoinedAccountsAreComparedIsTold)
{
    createElsewhere(Accounts::email, "robin@example.org");
    signInAsGuest();
    service.accounts.merge(service.accounts.ofDevice("here"), service.accounts.ofDevice("elsewhere"));
    const int asked = service.asked("/user/profile");
    service.troubles = {{.path = "/user/profile", .delay = 1}};
    post(MergeLeftOpen{});
    // The comparison has begun but is not answered yet. The deletion has to wait for its result
    // and then explain itself instead of going ahead.
    ASSERT_TRUE(waitUntil([&] { return service.asked("/user/profile") > asked; }));
    MacAccountModel::shared().deleteAccount();
    auto &messages = MacFeedbackCenter::shared();
    ASSERT_TRUE(passUntil([&] { return messages.current(); }));
    EXPECT_EQ(messages.current()->message, localized("delete_account_joined"));
    EXPECT_EQ(user(), other);
    EXPECT_TRUE(service.accounts.find(Accounts::email, "robin@example.org"));
}

TEST_F(AccountTest, AMessengerTileNeedsALinkToTheWeb)
{
    auto &links = CabinetLinksSettings::shared();
    EXPECT_TRUE(links.showsSite() && !links.showsTelegram());
    // The two tiles don't depend on each other: the site can be off while the messenger's https
    // link is shown under its label.
    links.apply({.web = false, .telegram = true, .telegramLabel = "News", .telegramUrl = "https://t.example/news"});
    EXPECT_TRUE(!links.showsSite() && links.showsTelegram());
    EXPECT_EQ(links.telegramTitle(), "News");
    links.apply({.telegramUrl = "file:///etc/passwd"});
    EXPECT_TRUE(!links.showsSite() && !links.showsTelegram());
}
