/*
 * Plays a person at the sign-in window against a test service and checks what the window shows,
 * who is signed in and what is stored. A test opens the window, acts through hands, and takes the
 * digits of a mailed code straight from the service. Faults are set beforehand in
 * service.troubles, world.keychain or world.vpn, and the comesTo helpers then let time pass until
 * the outcome appears. Each open() replaces the window, so what survives it must be kept outside
 * the window.
 */
#include "Platform/files/Files.h"
#include "Platform/http/Session.h"
#include "Platform/testing/TestVPN.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/AccountAPI.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/AppGroup.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/restricted/RestrictedAreaInitController.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/shell/MacWindowManager.h"
#include "TAVIONE/signin/SignOut.h"
#include "TAVIONE/tests/SignInFixture.h"
#include "TAVIUIKit/signin/Doors.h"
#include "TAVIUIKit/testing/Hands.h"

#include <sqlite3.h>

namespace {

const QString ann = "ann@example.org", bob = "bob@example.org";

// Hidden files and subfolders are included, since the search for leftovers would otherwise miss
// them.
QStringList filesIn(const QStringList &folders)
{
    QStringList paths;
    for (const auto &folder : folders) {
        for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();)
            paths << files.next();
    }
    return paths;
}

class SignInWindow : public SignInFixture {
protected:
    // Runs before the members and the base fixture are destroyed, so the window goes while the
    // service and the world still exist.
    ~SignInWindow() override { close(); }

    void open()
    {
        // Without this, show() would return the window that is already open, with its old state.
        close();
        hands.emplace(MacWindowManager::shared().show(MacWindowManager::Auth));
    }
    // Deleting is deferred by Qt until control returns to the event loop. Sending those events
    // here destroys the objects at once, so that the next open() starts without them.
    static void close()
    {
        MacWindowManager::shared().close(MacWindowManager::Auth);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    void click(const char *key) { hands->click(localized(key)); }
    // Lets up to 200 s pass, long enough for the timeouts and fallbacks that the tests provoke.
    // The result must be checked, as a text that never appears only gives false.
    [[nodiscard]] bool comesToShow(const QString &text)
    {
        return passUntil([&] { return hands->sees(text); }, 200s);
    }
    [[nodiscard]] bool comesIn() { return passUntil(isSignedIn, 200s); }

    // Types into the field that has the keyboard, so the address step must be showing. ASSERT_TRUE
    // leaves this helper alone; the calling test goes on after a failure.
    void askForCode(const QString &email)
    {
        hands->type(email);
        hands->press(Qt::Key_Return);
        ASSERT_TRUE(comesToShow(localized("auth_code_sent_to", email)));
    }
    // No Return follows: the window sends the code by itself once the digits are in. A code for
    // this address must have been requested before.
    void typeCode(const QString &email) { hands->type(service.emailCodes[email].digits); }
    void signInByCode(const QString &email)
    {
        open();
        askForCode(email);
        typeCode(email);
        ASSERT_TRUE(comesIn());
    }
    // Checks that an attempt which failed or was cancelled left neither the waiting view nor a
    // connection attempt behind.
    void expectNoWaitLeft()
    {
        pass(1s);
        EXPECT_TRUE(waitUntil([&] { return !hands->sees(localized("auth_wait_title")); }));
        EXPECT_NE(RestrictedAreaInitController::shared().phase(), RestrictedAreaInitController::Phase::connecting);
    }

    // Points the configuration folder at a temporary one and rebuilds the shared suites in the
    // same storage, so the address that World::shared() gives out stays valid. It comes before
    // signing in, so that what is saved from then on can be found in files.
    void keepDefaultsOnDisk()
    {
        qputenv("XDG_CONFIG_HOME", config_.path().toUtf8());
        auto *suites = &World::shared<DefaultsSuites>();
        std::destroy_at(suites);
        std::construct_at(suites, DefaultsSuites::OnDisk);
    }
    /// The files in which the text stands, in UTF-8 or UTF-16.
    QStringList tracesOf(const QString &text) const
    {
        QStringList places;
        for (const auto &path :
             filesIn({config_.path(), Files::shared().library(), Files::shared().cache(), *AppGroup::file(".")})) {
            // Removing the zero bytes turns UTF-16 of ASCII text into its UTF-8 form: 61 00 6E 00
            // becomes 61 6E. One search therefore covers both encodings for the addresses and
            // tokens looked for here.
            if (Files::read(path)->replace('\0', "").contains(text.toUtf8()))
                places << path;
        }
        return places;
    }

    QString configFolder() const { return config_.path(); }

    // Bound to the window shown last, and empty until open() or a test's own emplace() fills it.
    std::optional<Hands> hands;

private:
    const QTemporaryDir config_;
};

} // namespace

// A guest who adds an address stays the same account: the id, the local history and the running
// connection must all outlast the link.
TEST_F(SignInWindow, AGuestGetsInAndLaterAnAddressWithoutLosingAnything)
{
    open();
    EXPECT_TRUE(hands->waitFor(localized("auth_signin_title")));
    EXPECT_FALSE(hands->sees(localized("auth_apple_title")));
    click("auth_guest_title");
    ASSERT_TRUE(comesIn());
    const auto guest = user().id;
    ASSERT_TRUE(connect());
    // A marker: had linking been treated as a change of person, this entry could have been
    // cleared.
    Defaults::standard().set("speedTestHistory", "the guest's");

    auto &windows = MacWindowManager::shared();
    hands.emplace(windows.show(MacWindowManager::GuestLinkPrompt));
    hands->click("email");
    askForCode(ann);
    typeCode(ann);
    // The prompt closes by itself once the address is linked.
    ASSERT_TRUE(passUntil([&] { return !windows.window(MacWindowManager::GuestLinkPrompt); }));
    pass(1s);
    EXPECT_EQ(user(), (UserInfo{guest, ann}));
    EXPECT_TRUE(Defaults::standard().has("speedTestHistory"));
    EXPECT_EQ(status(), VPNStatus::connected);
}

// Once a code has gone to the service, the link may take effect there even if the person steps
// back. The answer must therefore still be applied, both when it is merely late and when the first
// try has timed out.
TEST_F(SignInWindow, WhatWasSentIsHeardWhateverIsCalledOffLater)
{
    auto &windows = MacWindowManager::shared();
    outcome(doors::asGuest());
    for (const bool timesOut : {false, true}) {
        const auto email = timesOut ? bob : ann;
        hands.emplace(windows.show(MacWindowManager::GuestLinkPrompt));
        hands->click("email");
        askForCode(email);
        const auto digits = service.emailCodes[email].digits;
        // An answer after 25 s outlasts the client's patience and shows the error, after which the
        // digits are sent again. One after 5 s is still awaited when the person steps back at 1 s.
        service.troubles = {{.path = "/auth/verify-code", .delay = timesOut ? 25. : 5.}};
        hands->type(digits);
        if (timesOut) {
            ASSERT_TRUE(comesToShow(localized("auth_error_service_unreachable")));
            hands->type(digits);
        }
        pass(1s);
        click("auth_change_email");
        EXPECT_TRUE(passUntil([&] { return !windows.window(MacWindowManager::GuestLinkPrompt); })) << timesOut;
        // The second round replaces ann's address by bob's on the same guest account.
        EXPECT_EQ(user().email, email);
        service.troubles.clear();
    }
}

TEST_F(SignInWindow, AWrongAUsedAndAnExpiredCodeEachSayWhy)
{
    open();
    askForCode(ann);
    // After a refusal the field must be empty, or the next digits would be added to the old ones.
    const auto expectRefusal = [&](const QString &digits, APIError error) {
        hands->type(digits);
        EXPECT_TRUE(comesToShow(error.errorDescription())) << qPrintable(hands->texts().join('|'));
        EXPECT_EQ(hands->item("code")->property("text"), "");
    };
    // The text is built from the error that the service should give after one wrong code, with 4
    // attempts left.
    APIError wrong(APIError::EmailCodeInvalid);
    wrong.attemptsLeft = 4;
    // A copy, because the entry is removed from the service and put back later.
    const auto code = service.emailCodes[ann];
    // Picks digits that surely differ from the real code, even if that happens to be all zeros.
    expectRefusal(code.digits == "000000" ? "111111" : "000000", wrong);

    service.emailCodes.remove(ann);
    expectRefusal(code.digits, APIError(APIError::EmailCodeNotRequested));

    service.emailCodes[ann] = code;
    // One second past ten minutes, so the restored code is known to the service but expired.
    world.clock.jump(601s);
    expectRefusal(code.digits, APIError(APIError::EmailCodeExpired));
    EXPECT_FALSE(isSignedIn());

    ASSERT_TRUE(comesToShow(localized("auth_code_resend")));
    click("auth_code_resend");
    // Seeing 29 rather than 30 shows that the countdown has started again and is running.
    ASSERT_TRUE(comesToShow(localized("auth_code_resend_in", 29)));
    typeCode(ann);
    ASSERT_TRUE(comesIn());
    EXPECT_EQ(user().email, ann);
}

TEST_F(SignInWindow, WhoClosesItToReadTheMailComesBackToTheCode)
{
    // The window closes 1 s after the request and the answer comes at 5 s, while no window is
    // open. The code step must be waiting all the same when the window opens at 6 s.
    service.troubles = {{.path = "/auth/request-code", .delay = 5.}};
    open();
    hands->type(ann);
    hands->press(Qt::Key_Return);
    pass(1s);
    close();
    pass(5s);
    open();
    EXPECT_EQ(hands->focus(), "code");
    hands->type(service.emailCodes[ann].digits == "000000" ? "111111" : "000000");
    pass(1s);
    open();
    click("auth_change_email");
    // The same address leads back to the code step without a second request, which the service
    // would refuse this early.
    hands->press(Qt::Key_Return);
    EXPECT_EQ(hands->focus(), "code") << "another code was asked for, too soon";
    click("auth_change_email");
    // Selects the old address so that typing replaces it instead of adding to it.
    hands->press(Qt::Key_A, Qt::ControlModifier);
    askForCode(bob);
    open();
    typeCode(bob);
    ASSERT_TRUE(comesIn());
    EXPECT_EQ(user().email, bob);
}

TEST_F(SignInWindow, ACodeIsTypedInThoughItsRequestGotNoAnswer)
{
    // As by this program, before it was started again.
    outcome(api::requestEmailCode(ann, SharedAuthKeychain::getOrCreateDeviceId()));
    // The service already has a code for ann from this device, so the window's own request is
    // refused as too early. The window must not claim to have sent a code, yet it must offer the
    // field, since the earlier code still works.
    open();
    hands->type(ann);
    hands->press(Qt::Key_Return);
    ASSERT_TRUE(comesToShow(localized("email_code_rate_limited")));
    EXPECT_TRUE(hands->sees(localized("auth_code_resend_in", 30)));
    EXPECT_FALSE(hands->sees(localized("auth_code_sent_to", ann)));
    typeCode(ann);
    ASSERT_TRUE(comesIn());
}

TEST_F(SignInWindow, WhoHasUsedUpTheirAttemptsIsNotToldOfAnotherCode)
{
    open();
    askForCode(ann);
    // With no attempts left even the right digits are refused.
    service.emailCodes[ann].attemptsLeft = 0;
    typeCode(ann);
    ASSERT_TRUE(comesToShow(localized("email_code_too_many_attempts")));
    click("auth_change_email");
    EXPECT_FALSE(hands->sees(localized("email_code_too_many_attempts")));
    // Going back and forth with the same address must not hide the refusal or promise a new code.
    hands->press(Qt::Key_Return);
    EXPECT_EQ(hands->focus(), "code");
    EXPECT_TRUE(hands->sees(localized("email_code_too_many_attempts")));
    EXPECT_FALSE(hands->sees(localized("auth_code_sent_to", ann)));
}

TEST_F(SignInWindow, ACodeThatIsOfNoMoreUseIsForgotten)
{
    // Three ways for a pending code to lose its use: its time runs out, the stored token is
    // deleted, or the service no longer knows it.
    const QList<std::function<void()>> ends{
        [&] { world.clock.sleep(601s); },
        [&] { KeychainHelper::shared().deleteToken(); },
        [&] {
            const auto code = service.emailCodes.take(ann);
            hands->type(code.digits);
            ASSERT_TRUE(comesToShow(APIError(APIError::EmailCodeNotRequested).errorDescription()));
        },
    };
    for (const auto &end : ends) {
        open();
        // From the second round on this checks how the previous round ended; the check after the
        // loop covers the last one.
        EXPECT_EQ(hands->focus(), "email");
        askForCode(ann);
        end();
        service.emailCodes.clear();
    }
    open();
    EXPECT_EQ(hands->focus(), "email");
}

TEST_F(SignInWindow, APasswordIsTakenAsTypedAndStaysWhenRefused)
{
    // The space at the end belongs to the password. Trimming would refuse the right one, and
    // clearing the field after a refusal would leave just the space that is typed next.
    makeAccount(ann, "open sesame ");
    open();
    askForCode(ann);
    click("auth_use_password");
    hands->type("open sesame");
    hands->press(Qt::Key_Return);
    ASSERT_TRUE(comesToShow(localized("auth_error_wrong_credentials")));
    hands->type(" ");
    click("auth_sign_in");
    ASSERT_TRUE(comesIn());
    // No part of the password may reach the log, whether it was refused or accepted.
    EXPECT_FALSE(logged("sesame"));
}

// The code for bob is asked for while nobody is signed in, and ann's token appears before it is
// typed. Entering it must then lead to a question instead of a silent merge.
TEST_F(SignInWindow, TwoAccountsBecomeOneOnlyWhenThePersonAgrees)
{
    makeAccount(ann, "secret");
    const auto bobsId = makeAccount(bob);
    open();
    askForCode(bob);
    // Another program of the brand signs in meanwhile.
    KeychainHelper::shared().saveToken(outcome(api::login(ann, "secret")).token);
    // An input method holds the digits, and takes them back when the field loses the keyboard.
    const auto hold = [field = QGuiApplication::focusObject()](const QString &word) {
        // Sends the digits as preedit text, not as committed input. The field is remembered when
        // the lambda is made, since the question that follows may take the focus.
        QInputMethodEvent event(word, {});
        QCoreApplication::sendEvent(field, &event);
    };
    hold(service.emailCodes[bob].digits);
    ASSERT_TRUE(comesToShow(localized("merge_confirm_title")));
    // Emptying the field behind the question must neither dismiss it nor answer it.
    hold({});
    EXPECT_FALSE(isSignedIn());
    click("merge_confirm_action");
    ASSERT_TRUE(comesIn());
    // The account that the code belongs to is the one that remains, and the switch is reported
    // once.
    EXPECT_EQ(user().id, bobsId);
    EXPECT_EQ(events("account_switched").size(), 1);
}

TEST_F(SignInWindow, GoogleGoesThroughOnePageOfTheBrowser)
{
    open();
    click("auth_google_title");
    ASSERT_TRUE(comesToShow(localized("auth_continue_in_browser")));
    // A second click while the browser is awaited must not open another page, nor may the
    // following 30 s.
    click("auth_google_title");
    pass(30s);
    EXPECT_EQ(world.desktop.opened.size(), 1);
    click("cancel");
    ASSERT_TRUE(comesToShow(localized("auth_google_subtitle")));

    click("auth_google_title");
    ASSERT_TRUE(comesToShow(localized("auth_continue_in_browser")));
    EXPECT_FALSE(world.desktop.opened.last().contains("state=")) << "every user of the computer can read it";
    Session browser;
    // Stands in for the browser: loads the opened page, takes the text between its first two
    // quotation marks as the link, undoes the HTML escape of the ampersand and follows it. That
    // brings the answer back to the waiting program.
    const QString page = await(browser.send({.url = QUrl(world.desktop.opened.last()).toEncoded()})).body;
    const auto back = await(browser.send({.url = page.section('"', 1, 1).replace("&amp;", "&")}));
    EXPECT_TRUE(back.body.contains(localized("auth_browser_farewell").toUtf8()));
    ASSERT_TRUE(comesIn());
    EXPECT_EQ(outcome(api::fetchProfile()).googleEmail, "robin@google.example");

    // Someone who has been signed in before and whose session expired is reminded of the door they
    // used.
    passSignInScreen();
    CurrentAccount::shared().expire();
    open();
    EXPECT_TRUE(hands->waitFor(localized("auth_reauth_hint", "Google")));
}

TEST_F(SignInWindow, AppleSaysNothingWhenItsWindowIsClosed)
{
    // One entry for each click, in order: the first call ends as a cancel, the second gives a
    // credential that is refused, and the third signs in.
    QList<std::optional<QString>> tokens{std::nullopt, "", "robin@apple.example"};
    IdentityProviders::shared().apple = [&]() -> Task<AppleCredential> {
        const auto token = tokens.takeFirst();
        if (!token)
            throw AppleSignInError(AppleSignInError::Cancelled);
        co_return {*token};
    };
    signOut();
    open();
    const auto before = hands->texts();
    click("auth_apple_title");
    pass(1s);
    // Two entries left prove that the provider was really asked, so the unchanged texts mean a
    // silent cancel and not a dead button.
    EXPECT_EQ(tokens.size(), 2);
    EXPECT_EQ(hands->texts(), before);
    click("auth_apple_title");
    ASSERT_TRUE(comesToShow(localized("auth_error_invalid_apple_credential")));
    click("auth_apple_title");
    EXPECT_TRUE(comesIn());
}

// A missing keychain and a refusing one each have their own message, and both must end the wait.
// The keychain stays locked to the end, so the last click succeeds by having it opened.
TEST_F(SignInWindow, ALockedKeychainIsAskedToOpen)
{
    open();
    world.keychain.locked = world.keychain.missing = true;
    click("auth_guest_title");
    ASSERT_TRUE(comesToShow(localized("auth_error_no_keychain")));
    EXPECT_EQ(events("auth_result").last().detail, "provisional_device_id");
    expectNoWaitLeft();
    world.keychain.missing = false;
    world.keychain.refuses = true;
    click("auth_guest_title");
    ASSERT_TRUE(comesToShow(localized("auth_error_keychain")));
    expectNoWaitLeft();
    world.keychain.refuses = false;
    click("auth_guest_title");
    EXPECT_TRUE(comesIn());
}

TEST_F(SignInWindow, TheKeychainsQuestionIsToldOfAndAskedAnewAfterACancel)
{
    // The keychain's question stays unanswered, so an attempt hangs until it is cancelled or its
    // window is replaced.
    world.keychain.locked = world.keychain.ignoresQuestions = true;
    open();
    hands->type("email", ann);
    hands->press(Qt::Key_Return);
    EXPECT_TRUE(comesToShow(localized("auth_note_keychain")));

    open();
    click("auth_guest_title");
    ASSERT_TRUE(comesToShow(localized("cancel")));
    EXPECT_TRUE(hands->sees(localized("auth_note_keychain")));
    click("cancel");
    expectNoWaitLeft();
    EXPECT_FALSE(hands->sees(localized("auth_note_keychain")));

    world.keychain.ignoresQuestions = false;
    click("auth_guest_title");
    EXPECT_TRUE(comesIn());
    // One question for the address, one for the cancelled guest attempt and one for the last: a
    // cancelled question must not be reused or block the next.
    EXPECT_EQ(world.keychain.timesAsked, 3);
}

TEST_F(SignInWindow, ASilentServiceEndsInALineAndCanBeLeftEarlier)
{
    // Neither way works: the service does not answer directly, and no tunnel comes up to go round
    // it. The first attempt is cancelled at the bypass step and must show no error; the second
    // runs until the error line appears.
    service.troubles = {{.silent = true}};
    world.vpn.holdsStarts = true;
    open();
    click("auth_guest_title");
    ASSERT_TRUE(comesToShow(localized("cancel")));
    EXPECT_TRUE(comesToShow(localized("auth_wait_step_bypass")));
    click("cancel");
    expectNoWaitLeft();
    EXPECT_TRUE(passUntilShown(VPNStatus::disconnected));
    EXPECT_FALSE(hands->sees(localized("auth_error_service_unreachable")));

    click("auth_guest_title");
    EXPECT_TRUE(comesToShow(localized("auth_error_service_unreachable")));
    expectNoWaitLeft();
    EXPECT_FALSE(isSignedIn());
}

TEST_F(SignInWindow, ASlowServiceStillLetsPeopleInByCode)
{
    // With tunnels held back, only the direct way is left, and each answer on it takes 6 s. That
    // must count as slow, not as unreachable.
    world.vpn.holdsStarts = true;
    service.troubles = {{.delay = 6}};
    // No host is known to answer any more.
    world.clock.jump(24h);
    signInByCode(ann);
}

TEST_F(SignInWindow, AWrongCodeOfAnotherDeviceCanBeCorrected)
{
    open();
    click("merge_enter_code");
    hands->type(localized("merge_code_label"), "WRONG");
    hands->press(Qt::Key_Return);
    ASSERT_TRUE(comesToShow(localized("merge_sign_in_failed_title")));
    EXPECT_TRUE(hands->sees(localized("merge_error_invalid_code")));
    // Return on the failure page leads back to the form, where the wrong code is still in its
    // field and has the focus, ready to be corrected.
    hands->press(Qt::Key_Return);
    ASSERT_TRUE(hands->waitFor(localized("merge_authorize_button")));
    EXPECT_TRUE(hands->item("WRONG")->hasActiveFocus());
}

TEST_F(SignInWindow, TheDoorsReachABlockedServiceThroughTheChannel)
{
    // From here the service answers only while a tunnel is up, so a mailed code proves that the
    // channel was used.
    blockDirectWay();
    open();
    askForCode(ann);
    EXPECT_TRUE(vpn().isOnServiceChannel());
    // Having the channel up for a minute must not sign anyone in before the code is typed.
    pass(60s);
    EXPECT_FALSE(KeychainHelper::shared().getToken()) << "signed in behind the person's back";
    typeCode(ann);
    ASSERT_TRUE(comesIn());
    EXPECT_EQ(user().email, ann);
    // After signing in, the service channel gives way to the person's own connection.
    EXPECT_TRUE(passUntil([&] { return shown() == VPNStatus::connected && !vpn().isOnServiceChannel(); }));
}

// An expired guest is signed in again on opening, without a click. While tunnels cannot start, the
// window goes from connecting through a notice of delay to a problem with a retry, which must
// bring back the same account and not a new one.
TEST_F(SignInWindow, ADeviceAccountComesBackByItselfThroughTheChannel)
{
    outcome(doors::asGuest());
    const auto guest = user().id;
    passSignInScreen();
    CurrentAccount::shared().expire();
    blockDirectWay();
    world.vpn.holdsStarts = true;
    open();
    EXPECT_TRUE(hands->waitFor(localized("connection_connecting")));
    EXPECT_TRUE(comesToShow(localized("wait_taking_long")));
    ASSERT_TRUE(comesToShow(localized("problem_connection_title"))) << qPrintable(hands->texts().join('|'));

    world.vpn.holdsStarts = false;
    click("retry");
    ASSERT_TRUE(comesIn());
    EXPECT_EQ(user().id, guest);
}

TEST_F(SignInWindow, ClosingTheWindowEndsItsAttempt)
{
    // The answer would come at 5 s, but the window closes at 2 s. If the attempt outlived its
    // window, a token would have been stored by the time 30 s have passed.
    service.troubles = {{.path = "/auth/device", .delay = 5}};
    open();
    click("auth_guest_title");
    pass(2s);
    close();
    pass(30s);
    EXPECT_FALSE(KeychainHelper::shared().getToken());
    EXPECT_EQ(RestrictedAreaInitController::shared().phase(), RestrictedAreaInitController::Phase::idle);
    open();
    expectNoWaitLeft();
}

// Fills the places where personal data can settle, signs out, and searches the files for each
// secret. The search is repeated after the next person has signed in and connected, in case
// something held in memory is written again.
TEST_F(SignInWindow, NothingOfOnePersonIsLeftForTheNext)
{
    keepDefaultsOnDisk();
    signInByCode(ann);
    ASSERT_TRUE(connect());
    outcome(api::fetchProfile());
    outcome(SubscriptionStore::shared().refreshSubscriptionFromServer());
    auto &locations = VPNLocationService::shared();
    outcome(locations.loadLocations());
    locations.recordSelection("fi-hel");
    NotificationManager::shared().save({.title = "Hello", .body = ann});
    pass(10s);
    const QStringList secrets{ann, *KeychainHelper::shared().getToken(), *storedPersonalConfig(),
                              service.accounts.find(Accounts::email, ann)->configToken};
    // Shows that the search does find the address while ann is signed in; otherwise the empty
    // results below would prove nothing.
    ASSERT_FALSE(tracesOf(ann).isEmpty());
    // Puts a file with the address beside each database, named as a damaged copy. Signing out must
    // remove these too.
    for (const auto &defaults : filesIn({configFolder()}).filter(QRegularExpression("sqlite$")))
        Files::replace(defaults + ".damaged", ann.toUtf8());

    signOut();
    EXPECT_TRUE(passUntilShown(VPNStatus::disconnected));
    pass(10s);
    for (const auto &secret : secrets)
        EXPECT_EQ(tracesOf(secret), QStringList()) << qPrintable(secret);
    EXPECT_FALSE(KeychainHelper::shared().getToken() || KeychainHelper::shared().getUserInfo()
                 || cachedPersonalConfig());
    EXPECT_FALSE(storedPersonalConfig() || locations.selectedGroup().get());

    open();
    EXPECT_TRUE(hands->waitFor(localized("auth_signin_title")));
    EXPECT_FALSE(hands->sees(localized("auth_guest_title")));
    EXPECT_EQ(hands->texts().filter(ann), QStringList());
    signInByCode(bob);
    ASSERT_TRUE(connect());
    EXPECT_EQ(user().email, bob);
    for (const auto &secret : secrets)
        EXPECT_EQ(tracesOf(secret), QStringList()) << qPrintable(secret);
}
