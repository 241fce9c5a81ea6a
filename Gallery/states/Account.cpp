/*
 * Takes the account pages through their states against a DevService and hands each state to
 * look(). The fixture sets up a TestWorld and the service, and signIn() performs the device
 * sign-in and returns the service's own record, so a test can change the account from the
 * service's side. The order of signing in and opening a page matters: the tab test opens its page
 * first to catch the signed-out state, the others sign in first. Texts are looked up by key, and a
 * wait for the text of the next state usually stands before its picture.
 */
#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "Platform/tasks/Promise.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountMergeAPI.h"
#include "TAVICore/account/CompleteSignIn.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVIONE/account/MacAccountModel.h"

namespace {

class Account : public testing::Test {
protected:
    Account()
    {
        // Nothing resolves this promise, so a Google sign-in stays pending once begun. That holds
        // the pages in their waiting state for as long as a picture needs.
        IdentityProviders::shared().google = []() -> Task<QString> { co_return co_await Promise<QString>(); };
    }
    // Returns a reference into the service's accounts, so changes made through it are changes on
    // the server side. Another device name signs in as another device, which EnterCode uses to get
    // two accounts.
    Accounts::Account &signIn(const QString &device = "desk")
    {
        // Constructed before the request goes out, so that completeSignIn() gets the epoch of the
        // asking and not that of the answer.
        const AccountEpoch asked;
        await(
            completeSignIn(await(api::authWithDevice(device, "Robin's computer", "macos")), SignInWay::device, asked));
        return service.accounts.ofDevice(device);
    }
    static void offerApple()
    {
        // The credential comes at once but with nothing filled in, so linking gets past the
        // provider and ends in the token error that AppleLink waits for.
        IdentityProviders::shared().apple = []() -> Task<AppleCredential> { co_return AppleCredential(); };
    }

    // Declared before the service, so it is built first and destroyed last.
    const TestWorld world;
    DevService service;
};

} // namespace

TEST_F(Account, Tab)
{
    Page page("MacAccountView", {}, {620, 560});
    Hands hands(page);
    look(page, "SignedOut");
    auto &account = signIn();
    hands.waitFor(localized("device_account_type"));
    hands.waitFor(localized("active_devices"));
    look(page, "Guest");
    account.profile.name = "Robin Example";
    Accounts::link(account, Accounts::email, "robin@example.org");
    Accounts::link(account, Accounts::google, "robin@google.example");
    // The record was changed after the page had loaded the guest. The wait that follows depends on
    // this call to bring the new name in.
    MacAccountModel::shared().setShown(true);
    hands.waitFor("Robin Example");
    hands.click(localized("a11y_edit"));
    look(page, "Editing");
    hands.click(localized("delete_account"));
    look(page, "Deletion");
}

TEST_F(Account, AppleLink)
{
    offerApple();
    signIn();
    Page page("MacAccountView", {}, {620, 456});
    Hands hands(page);
    hands.click(localized("link_to_apple_title"));
    look(page);
    hands.click(localized("link_with_apple"));
    hands.waitFor(localized("merge_apple_token_error"));
    look(page, "Failed");
    look(Page("AppleSignInPromptView", {{"mode", 1}}, {460, 640}), "Gate");
}

TEST_F(Account, WithoutTheService)
{
    signIn();
    // Set after signIn(), which needs working answers from the service.
    service.troubles = {{.path = "/api", .status = 500}};
    Page page("MacAccountView", {}, {620, 560});
    EXPECT_TRUE(Hands(page).waitFor(localized("devices_not_loaded")));
    look(page);
    Page merge("MacAccountMergeView", {}, {620, 640});
    Hands hands(merge);
    hands.click(localized("merge_get_code"));
    EXPECT_TRUE(hands.waitFor(localized("merge_get_code_failed")));
    look(merge, "Code");
}

TEST_F(Account, Merge)
{
    signIn();
    Page page("MacAccountMergeView", {}, {620, 640});
    Hands hands(page);
    // Serves both the code and the email sheet, hence the two texts. Waiting until they are gone
    // keeps the next click from landing on a sheet that is still closing.
    const auto close = [&] {
        hands.press(Qt::Key_Escape);
        waitUntil(
            [&] { return !hands.sees(localized("merge_copy_code")) && !hands.sees(localized("merge_email_hint")); });
    };
    hands.click("link Google");
    look(page);
    hands.click(localized("merge_get_code"));
    hands.waitFor(localized("merge_copy_code"));
    look(page, "Code");
    close();
    hands.click("link " + localized("merge_email_row_title"));
    look(page, "Email");
    close();
    hands.click(localized("merge_info_title"));
    speak("ar");
    look(page, "RightToLeft");
}

TEST_F(Account, EnterCode)
{
    Accounts::link(signIn("phone"), Accounts::email, "robin@example.org");
    // Has to be asked for while the phone is signed in, because the next signIn() puts the desk in
    // its place.
    const auto code = await(api::generateMergeQR());
    signIn();
    Page page("QRCodeScannerView", {}, {400, 470});
    Hands hands(page);
    look(page);
    hands.type(localized("merge_code_label"), "wrong");
    hands.click(localized("merge_authorize_button"));
    hands.waitFor(localized("merge_failed_title"));
    look(page, "Failed");
    hands.click(localized("retry"));
    look(page, "Again");
    // No field is named here, so this relies on retry having left the focus in the code field.
    hands.type(*code.shortCode);
    hands.press(Qt::Key_Return);
    hands.waitFor(localized("merge_preview_title"));
    look(page, "Preview");
    hands.click(localized("merge_confirm_button"));
    hands.waitFor(localized("merge_success_title"));
    look(page, "Merged");
}

TEST_F(Account, GuestPrompt)
{
    signIn();
    Page page("AppleSignInPromptView", {}, {460, 640});
    Hands hands(page);
    look(page);
    hands.type("email", "robin@example.org");
    hands.press(Qt::Key_Return);
    hands.waitFor(localized("auth_change_email"));
    // The provider set in the constructor does not answer, so the prompt stays as it is for the
    // picture.
    hands.click(localized("link_with_google"));
    look(page, "Waiting");
}
