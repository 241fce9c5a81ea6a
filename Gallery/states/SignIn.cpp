/*
 * Draws the sign-in views as a person meets them: the ways in, the waiting, the failures, the
 * steps by email and the question about merging accounts. Each test sets up its own TestWorld, and
 * a DevService where requests need answers, then the accounts, hooks or settings, and creates the
 * Page after them so that the view starts from that state. Hands plays the person, and waitFor()
 * bridges the time until an asynchronous answer shows.
 */
#include "DevService/DevService.h"
#include "Gallery/Look.h"
#include "Platform/defaults/Defaults.h"
#include "Platform/process/Program.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"

static constexpr QSize windowSize{460, 640};

static void offerApple()
{
    // Hands over a credential at once, with no dialog. It has to be in place before the page is
    // created.
    IdentityProviders::shared().apple = []() -> Task<AppleCredential> { co_return {"robin@apple.example"}; };
}

TEST(SignIn, Doors)
{
    const TestWorld world;
    const DevService service;
    Page page("MacAuthView", {{"showSkip", true}}, windowSize);
    Hands hands(page);
    look(page);
    hands.click(localized("auth_google_title"));
    hands.waitFor(localized("auth_continue_in_browser"));
    look(page, "browser");
}

TEST(SignIn, ReturningInASmallWindow)
{
    TestWorld world;
    const DevService service;
    offerApple();
    AuthIdentityCache::markLinked(true, true, true);
    // A preflight that says no makes the guest sign-in end in the unreachable error awaited below,
    // although a DevService is there.
    AuthHooks::shared().preflight = []() -> Task<bool> { co_return false; };
    Page page("MacAuthView", {{"showSkip", true}, {"returningSignIn", true}}, {420, 560});
    Hands hands(page);
    look(page);
    hands.click(localized("auth_guest_title"));
    hands.waitFor(localized("auth_error_service_unreachable"));
    look(page, "failed");

    // No failure has more to say.
    world.keychain.locked = world.keychain.missing = true;
    // The same button again, now with the keychain out of reach: the new error has to take the
    // place of the earlier one.
    hands.click(localized("auth_guest_title"));
    hands.waitFor(localized("auth_error_no_keychain"));
    look(page, "keyring");
}

TEST(SignIn, Email)
{
    const TestWorld world;
    DevService service;
    const QString address = "robin@example.org";
    auto &robin = service.accounts.ofIdentity(Accounts::email, address, {});
    robin.password = "secret";
    robin.isKnown = true;
    auto &other = service.accounts.ofIdentity(Accounts::email, "kim@example.org", {});
    // The keychain already holds a token of the second account. That is why entering the first one
    // later leads to the merge question.
    KeychainHelper::shared().saveToken(service.accounts.enter(other, {}).token);

    Page page("MacAuthView", {{"showSkip", true}}, windowSize);
    Hands hands(page);
    hands.type("email", address);
    look(page, "address");
    hands.click("requestCode");
    // An unfinished code, so the page stays at this step while it is drawn.
    hands.type("code", "123");
    look(page, "code");
    hands.click(localized("auth_use_password"));
    hands.type("wrong");
    hands.click(localized("auth_sign_in"));
    hands.waitFor(localized("auth_error_wrong_credentials"));
    look(page, "password");
    hands.click(localized("auth_use_code_instead"));
    // Selects the 123 left in the field, so that the digits the service really issued replace it
    // instead of following it. No button is clicked afterwards: the complete code is enough.
    hands.press(Qt::Key_A, Qt::ControlModifier);
    hands.type(service.emailCodes[address].digits);
    hands.waitFor(localized("merge_confirm_title"));
    look(page, "merge");
}

TEST(SignIn, WaitRightToLeft)
{
    TestWorld world;
    const DevService service;
    speak("ar");
    Page page("MacAuthView", {{"showSkip", true}}, windowSize);
    look(page, "doors");
    auto &wait = AuthWaitProgress::shared();
    wait.begin(AuthWaitProgress::Stage::bypass);
    wait.setBusy(true);
    wait.setNote(localized("auth_note_zuriru"));
    // Moves the simulated clock, so the page looks as it does after 11 seconds of waiting without
    // the test taking that long.
    world.advance(11s);
    look(page);
}

TEST(SignIn, LinkApple)
{
    const TestWorld world;
    offerApple();
    look(Page("MacAuthView", {{"linksApple", true}, {"closable", true}}, windowSize));
}

TEST(SignIn, Unasked)
{
    TestWorld world;
    DevService service;
    Defaults::standard().set("hasShownAppleSignInGate", true);
    auto &settings = Program::shared().settings;
    settings["ServiceAccount"] = "channel-user:secret";
    settings["ServiceAccountMarkers"] = QJsonArray{"channel-user"};
    settings["ServiceEndpoints"] = QJsonArray{QJsonObject{{"domain", "nl-ams.localhost"}, {"port", 1}}};
    // The root view begins to sign in unasked. With no answer from the service it goes on waiting
    // until the texts below appear.
    service.troubles = {{.silent = true}};
    Page page("MacRootView", {}, windowSize);
    const Hands hands(page);
    for (const auto &[key, step] : {std::pair("wait_taking_long", "long"), {"problem_connection_title", "problem"}}) {
        // Stops at the first second that shows the text: if it appears after 12 steps, the picture
        // is taken there. Each text gets at most 89 steps, and the count for the second begins
        // where the first was seen.
        for (int second = 0; second < 89 && !hands.sees(localized(key)); ++second)
            world.advance(1s);
        // Ends the whole test when the text is missing, so that no picture of another state gets
        // this name.
        ASSERT_TRUE(hands.sees(localized(key)));
        look(page, step);
    }
}

TEST(SignIn, Loading)
{
    const TestWorld world;
    look(Page("AuthInitLoadingView",
              {{"title", localized("init_preparing_auth_title")},
               {"message", localized("auth_wait_title")},
               {"retryDelay", 0}},
              windowSize));
}
