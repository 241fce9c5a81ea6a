/*
 * Checks how signing in deals with failure: repeated tries, the detour when the server can't be
 * reached, the progress shown meanwhile, the text for an error, the checks on input and the host's
 * hooks. AuthHooks::shared() and AuthWaitProgress::shared() are common state that tests set or
 * read directly. A TestWorld is made before the objects under test are used, and its clock is
 * moved with advance(), so time limits of many seconds pass without real waiting.
 */
#include "Platform/http/URLError.h"
#include "Platform/tasks/Timing.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/AuthRequest.h"
#include "TAVIUIKit/signin/AuthViewModel.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"
#include "TAVIUIKit/signin/PasswordForm.h"
#include "TAVIUIKit/signin/TaviEmailCodeModel.h"

#include <gtest/gtest.h>

using Stage = AuthWaitProgress::Stage;

static APIError transportError(URLError::Code code)
{
    return APIError::networkError(std::make_exception_ptr(URLError(code)));
}

TEST(DoorsTest, ARequestTriesAgainAndThenAnotherWay)
{
    // Tries: s is silent, n has no network, r is refused, a is answered. `?` asks for another way; + and - tell how
    // that went.
    struct Case {
        AuthManner manner;
        QString tries;
        bool hasWay;
        QString course;
        Seconds takes;
    };
    using enum AuthManner;
    // The times add up from limits and pauses: a door try is given 8 s with 1 s before the next,
    // so ssa asks at 8 + 1 + 8 = 17 s. The try after the detour gets 15 s, hence 32 s for sss, and
    // a silent quiet one 12 s. An n on the second try ends the request without asking.
    for (const auto &[manner, tries, hasWay, course, takes] : std::initializer_list<Case>{
             {door, "r", true, "r failed", 0s},
             {door, "na", true, "na", 1s},
             {door, "nn", true, "nn failed", 1s},
             {door, "sn", true, "sn failed", 9s},
             {door, "ssa", true, "ss?a+", 17s},
             {door, "nsr", true, "ns?r+ failed", 9s},
             {door, "sss", true, "ss?s- failed", 32s},
             {door, "ss", false, "ss?- failed", 17s},
             {probing, "a", true, "?a+", 0s},
             {quiet, "sa", true, "s?a", 12s},
             {quiet, "nsa", true, "ns?a", 13s},
             {quiet, "nn", true, "nn failed", 1s},
             {quiet, "s", false, "s? failed", 12s},
         }) {
        TestWorld world;
        QString seen;
        auto &hooks = AuthHooks::shared();
        hooks.reachabilityProbeHook = []() -> Task<bool> { co_return true; };
        hooks.onServerUnreachable = [&]() -> Task<bool> {
            seen += '?';
            co_return hasWay;
        };
        // A refusal after the detour still counts as an answer, so nsr gives + although the
        // request fails.
        hooks.onServerUnreachableDidFinish = [&](bool hasAnswered) { seen += hasAnswered ? '+' : '-'; };
        int made = 0;
        const auto began = world.clock.uptime();
        // Left at -1 s by a request that doesn't end, so the difference below can't match an
        // expected duration.
        Seconds ended = -1s;
        start([&]() -> Task<> {
            try {
                co_await runAuthRequest(manner, [&]() -> Task<> {
                    seen += tries.at(made++);
                    // An hour outlasts the 60 s the clock is moved, so a silent try ends only by
                    // the time limit of runAuthRequest().
                    if (seen.back() == 's')
                        co_await sleep(1h);
                    else if (seen.back() != 'a')
                        throw seen.back() == 'r' ? APIError::httpError(401)
                                                 : transportError(URLError::NotConnectedToInternet);
                });
            } catch (const APIError &) {
                seen += " failed";
            }
            ended = world.clock.uptime();
        });
        world.advance(60s);
        EXPECT_EQ(seen, course);
        EXPECT_EQ(ended - began, takes) << qPrintable(course);
        EXPECT_EQ(AuthWaitProgress::shared().state().note, "");
        EXPECT_EQ(AuthWaitProgress::shared().state().bypassFailed, manner == door && !hasWay);
    }
}

TEST(DoorsTest, TheWaitGoesBackOnlyOnce)
{
    TestWorld world;
    auto &wait = AuthWaitProgress::shared();
    wait.advance(Stage::signingIn);
    world.advance(10s);
    EXPECT_NEAR(wait.fraction(), 0.512, 0.001);
    wait.begin(Stage::checking);
    EXPECT_EQ(wait.state().stage, Stage::signingIn);

    // The detour takes the bar back from about 0.512 to 0.25 once; after signingIn has been
    // reached again, a second bypass is ignored.
    wait.advance(Stage::bypass);
    EXPECT_EQ(wait.fraction(), 0.25);
    wait.advance(Stage::signingIn);
    wait.advance(Stage::bypass);
    EXPECT_EQ(wait.state().stage, Stage::signingIn);

    wait.advance(Stage::preparing);
    wait.begin(Stage::signingIn);
    EXPECT_EQ(wait.visibleStages().size(), 3);
}

TEST(DoorsTest, EachFailureHasItsLine)
{
    const TestWorld world;
    const auto line = [](auto error, SignInWay door = SignInWay::device) {
        return authDoorErrorText(std::make_exception_ptr(error), door);
    };
    EXPECT_EQ(line(APIError::httpError(401)), localized("auth_required"));
    EXPECT_EQ(line(APIError(APIError::Unauthorized), SignInWay::email), localized("auth_error_wrong_credentials"));
    EXPECT_EQ(line(APIError::accountNotAllowed(403, "BANNED")), localized("auth_error_banned"));
    EXPECT_EQ(line(APIError::serverError(409, "Taken")), localized("auth_error_conflict"));
    EXPECT_EQ(line(APIError::serverError(503, "Oops")), localized("server_unavailable"));
    // The server's own words are shown for this 400, while 409 and 503 above replace them with a
    // fixed text.
    EXPECT_EQ(line(APIError::serverError(400, "Not today")), "Not today");
    EXPECT_EQ(line(APIError::httpError(400)), localized("error_unknown"));
    EXPECT_EQ(line(transportError(URLError::CannotFindHost)), localized("auth_error_service_unreachable"));
    EXPECT_EQ(line(transportError(URLError::NotConnectedToInternet)), localized("auth_error_network"));
    EXPECT_EQ(line(AppleSignInError(AppleSignInError::Failed)), localized("auth_error_apple_unavailable"));
    EXPECT_TRUE(isAuthCancellation(std::make_exception_ptr(transportError(URLError::Cancelled))));
    EXPECT_EQ(authRetryNote(std::make_exception_ptr(transportError(URLError::TimedOut)), 2),
              "The server isn’t answering — trying again");
}

TEST(DoorsTest, AddressesCodesAndFormsAreChecked)
{
    const TestWorld world;
    TaviEmailCodeModel model;
    // Blanks around the address are ignored; the part after the @ needs a dot, and none may start
    // or end it.
    for (const auto &[address, isValid] :
         {std::pair(" a@b.c\t", true), {"я@почта.рф", true}, {"a@.c", false}, {"a.b@cde", false}, {"a@b.c.", false}}) {
        model.setProperty("email", address);
        EXPECT_EQ(model.isEmailValid(), isValid) << address;
    }
    // Digits of other scripts become ASCII ones, ½ isn't a decimal digit and is left out, and the
    // result stops at six, which drops 7 and 8.
    EXPECT_EQ(TaviEmailCodeModel::digitsOf("Code: ١٢-३ ½４5 678"), "123456");

    // Five emoji are ten UTF-16 units in a QString, so a check by size() would let them pass;
    // blanks at the end do count.
    EXPECT_FALSE((PasswordForm{"a@b.org", "😀😀😀😀😀"}.isFormValid(true)));
    EXPECT_TRUE((PasswordForm{"a@b.org", "six   "}.isFormValid(true)));
    // The passwords differ in both cases, so an empty name has to be reported before the mismatch.
    for (const auto &[name, key] : {std::pair("Robin", "passwords_not_match"), {"", "fill_all"}}) {
        try {
            await(PasswordForm{"a@b.org", "secret", "Secret", name}.registerAccount());
            ADD_FAILURE();
        } catch (const DoorError &error) {
            EXPECT_STREQ(error.key, key);
        }
    }
}

TEST(DoorsTest, TheHostCanKeepADoorShutAndTakeOverAFailure)
{
    TestWorld world;
    auto &hooks = AuthHooks::shared();
    int preflights = 0;
    std::function<void()> retry;
    // Counts the call and answers false, since the count is never below 0.
    hooks.preflight = [&]() -> Task<bool> { co_return ++preflights < 0; };
    hooks.authUnreachableHandler = [&](std::function<void()> again) { retry = std::move(again); };
    hooks.consentSatisfied = [] { return false; };
    AuthViewModel model;
    model.submitDeviceAuth();
    settle();
    // Without consent the submission stops before the preflight.
    EXPECT_EQ(preflights, 0);

    hooks.consentSatisfied = [] { return true; };
    model.submitDeviceAuth();
    settle();
    ASSERT_TRUE(retry);
    EXPECT_EQ(model.property("errorMessage"), "");

    // With the handler gone, the kept retry runs the preflight again and the model has to show the
    // failure itself.
    hooks.authUnreachableHandler = {};
    retry();
    settle();
    EXPECT_EQ(preflights, 2);
    EXPECT_EQ(model.property("errorMessage"), localized("auth_error_service_unreachable"));
    EXPECT_FALSE(model.isLoading());

    int handedOn = 0;
    hooks.authUnreachableHandler = [&](const auto &) { ++handedOn; };
    TaviEmailCodeModel byEmail;
    byEmail.setProperty("email", "a@b.org");
    byEmail.requestCode();
    // Gives waits between tries time to pass; the host is still told once.
    world.advance(1min);
    EXPECT_EQ(handedOn, 1);
    EXPECT_EQ(byEmail.property("error"), "");
}
