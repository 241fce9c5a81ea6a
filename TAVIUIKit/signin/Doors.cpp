/*
 * Takes each way of signing in from preparation, through the provider's page where there is one,
 * to a completed account. attempt() wraps most of the ways: it tells the hooks of begin, end and
 * failure, and passes the failure on. Within it, signIn() drives the shared wait card and waits
 * for the request, while signInQuietly() starts the request as a task of its own and hands it on
 * inside FailedSignIn if waiting for it fails. Both end in sendAndComplete(), which publishes the
 * reply under the AccountEpoch that the request was made in.
 */
#include "TAVIUIKit/signin/Doors.h"

#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/account/IdentityProviders.h"
#include "TAVICore/account/SignInAPI.h"
#include "TAVICore/account/SilentSignIn.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/credentials/AuthIdentityCache.h"
#include "TAVICore/credentials/KeychainHelper.h"
#include "TAVICore/credentials/SharedAuthKeychain.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/AuthRequest.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"
#include "TAVIUIKit/signin/DoorAttempt.h"

namespace {

using Stage = AuthWaitProgress::Stage;
using Operation = std::function<Task<AuthResponse>()>;

/// What comes before every request, and is not timed: the person may be asked things here. False when no way to the
/// service was found.
Task<bool> prepare()
{
    co_await requireKeychain();
    const auto &preflight = AuthHooks::shared().preflight;
    // Without a preflight hook, or where mayFindWay() is false, a way is taken to exist. Only a
    // preflight that ran and said no gives false.
    const bool hasWay = !preflight || !mayFindWay() || co_await preflight();
    // A cancel that came while the preflight was asking stops the attempt here, before a request
    // is made.
    if (co_await isCancelled())
        throw TaskCancelled();
    co_return hasWay;
}

Task<> prepareOrStop()
{
    if (!co_await prepare())
        throwNoRoute();
}

void showWait(Stage stage)
{
    AuthWaitProgress::shared().begin(stage);
    AuthWaitProgress::shared().setBusy(stage != Stage::preparing);
}

void reportFailure(SignInWay door, const std::exception_ptr &error)
{
    const auto &report = AuthHooks::shared().onAuthFailure;
    // Cancellation is looked for first, so that a guest who gave up isn't reported as a
    // provisional device id.
    if (isAuthCancellation(error))
        report(door, "cancelled", {});
    else if (door == SignInWay::device && SharedAuthKeychain::isDeviceIdProvisional())
        report(door, "failed", "provisional_device_id");
    else
        report(door, "failed", AuthTelemetry::failureReason(error));
}

/// Tells the application of the attempt. A mistyped code or password is not worth a report.
Task<> attempt(SignInWay door, std::function<Task<>()> steps)
{
    AuthHooks::shared().onAuthBegin();
    const auto run = steps();
    // Waiting for the end before asking for the result lets onAuthEnd() run after a failure too.
    // result() then throws that failure again.
    co_await run.ended();
    AuthHooks::shared().onAuthEnd();
    try {
        run.result();
    } catch (const std::exception &) {
        // The e-mail door's failures all go unreported, those of the network included, but the
        // caller still gets them.
        if (door != SignInWay::email)
            reportFailure(door, std::current_exception());
        throw;
    }
}

void reportAccountSwitch(const AuthResponse &reply)
{
    AppLogger::auth.error("Merge switched the account — moving identity to the survivor");
    const auto id = [](std::optional<qint64> user) { return user ? QJsonValue(*user) : QJsonValue(); };
    ClientEventQueue::shared().track(
        {.event = "account_switched",
         .result = "email_code",
         .context = {{"survivor", id(reply.survivorUserId)}, {"previous", id(reply.previousUserId)}}});
    // The event is persisted before the flush, which nobody waits for here, so the sign-in isn't
    // held up by it.
    ClientEventQueue::shared().persistNow();
    start(ClientEventQueue::shared().flush());
}

Task<> sendAndComplete(SignInWay door, Task<AuthResponse> request, AccountEpoch asked)
{
    // If this throws, the mailed code stays kept and can be typed again. Once there is a reply it
    // is forgotten, even if completing the sign-in fails afterwards. Passwords and new accounts
    // come through the e-mail door as well, so they forget it too.
    const auto reply = co_await request;
    // A mailed code is used up now, also where the window that has sent it is gone.
    if (door == SignInWay::email)
        LastMailedCode::shared().forget();
    co_await completeSignIn(reply, door, asked);
    if (door == SignInWay::email && reply.accountSwitched == true)
        reportAccountSwitch(reply);
}

Task<> signIn(SignInWay door, AuthManner manner, Operation request)
{
    showWait(Stage::signingIn);
    // The `{}` is an AccountEpoch made now, after the preparation and the provider's page. A throw
    // skips the next line and leaves the card at signingIn, for the screen to end.
    co_await runMerge(sendAndComplete(door, authReply(manner, request), {}));
    showWait(Stage::preparing);
}

/// Goes on without a way too, since the service may only be slow. What was sent outlives the screen: the service may
/// have used the code up and merged two accounts, and its answer is the only way into the one that remains.
Task<> signInQuietly(SignInWay door, Operation request)
{
    return attempt(door, [=]() -> Task<> {
        co_await prepare();
        // Made after the preparation, during which the account may have changed. A cancel before
        // this point leaves as a plain TaskCancelled, since nothing was sent.
        const AccountEpoch asked;
        Task<> sent;
        const auto send = [&]() -> Task<> {
            // sendAndComplete() takes its arguments by value, because it may outlive this
            // coroutine, whose variables `send` only refers to.
            sent = start(runMerge(sendAndComplete(door, request(), asked)));
            co_await sent;
        };
        try {
            co_await runAuthRequest(AuthManner::quiet, send);
        } catch (const APIError &error) {
            // The error keeps its kind, as FailedSignIn is an APIError, and brings the request
            // along for DoorAttempt to wait for. If the service itself refused, the request has
            // already ended with that error, and no late success follows.
            throw FailedSignIn(error, sent);
        } catch (const TaskCancelled &) {
            // A cancelled wait becomes a network error because TaskCancelled couldn't carry the
            // request.
            throw FailedSignIn(APIError::networkError(), sent);
        }
    });
}

/// A guest's account becomes the identity's, so that nothing of it is lost.
IdentitySignIn identityOptions()
{
    // attachBearer is set only when there is a token and no identity is linked yet, which is how a
    // guest is told here from an account that has one.
    return {.attachBearer = KeychainHelper::shared().getToken() && !AuthIdentityCache::hasLinkedIdentity(),
            .retryStandaloneOnConflict = true};
}

/// A guest is known by the device's id alone, which can't be a provisional one.
Task<> requireDeviceId()
{
    const auto status = co_await SharedAuthKeychain::open(Keychain::Asker::person);
    // The older services are migrated before an id is got or created, so that an id from there can
    // be found first. Whether the id is provisional can be asked only after that.
    for (const auto &service : std::as_const(AuthHooks::shared().legacyMigrationServices))
        SharedAuthKeychain::migrateFromAppKeychain(service);
    SharedAuthKeychain::getOrCreateDeviceId();
    if (SharedAuthKeychain::isDeviceIdProvisional()) {
        AnomalyReporter::report("device_auth_refused_provisional_id", {{"path", "vm_skip_auth"}});
        throw KeychainRefused(status);
    }
}

Task<AppleCredential> askApple()
{
    // The way is looked for before Apple's page opens, so without one the person isn't asked in
    // vain.
    co_await AuthWaitProgress::shared().runTracked(prepareOrStop());
    auto credential = co_await IdentityProviders::shared().apple();
    if (credential.identityToken.isEmpty())
        throw DoorError(textKey("auth_error_invalid_apple_credential"));
    // A name whose two parts are both empty or absent is sent as no name. One part is enough to
    // keep it: "Ann" with no family name stays.
    if (const auto &name = credential.fullName;
        name && name->givenName.value_or("").isEmpty() && name->familyName.value_or("").isEmpty())
        credential.fullName.reset();
    co_return credential;
}

/// Goes on when the screen closes: the code is on its way then, and another one would be refused as too soon.
Task<MailedCode> mailCode(QString email)
{
    // The code takes its AccountEpoch here, before the request, so if the account changes while
    // the reply is on its way, isGood() is false.
    MailedCode code{.address = email};
    // Read before the request and compared after it. If it was 3 and is 4 by then, forget() was
    // called meanwhile: the code is still returned, but not kept.
    const int timesForgotten = LastMailedCode::shared().timesForgotten();
    const auto reply = co_await api::requestEmailCode(email, SharedAuthKeychain::getOrCreateDeviceId());
    // Only an explicit false is a failure; a reply that leaves `success` out passes.
    if (reply.success == false)
        throw APIError(APIError::InvalidResponse);
    // Both times count from the arrival of the reply, on the clock since boot, which a change of
    // the date doesn't move. With neither given, the code ends at now + 600 s and the next may be
    // asked for at now + 60 s.
    const auto now = Clock::shared().sinceBoot();
    code.hasPassword = reply.hasPassword == true;
    code.endsAt = now + Seconds(reply.codeTtlSec.value_or(MailedCode::usualLife));
    code.nextAt = now + Seconds(reply.resendAfterSec.value_or(MailedCode::usualPause));
    if (timesForgotten == LastMailedCode::shared().timesForgotten())
        LastMailedCode::shared().keep(code);
    co_return code;
}

} // namespace

bool doors::hasConsent(SignInWay door)
{
    const bool hasConsent = AuthHooks::shared().consentSatisfied();
    if (!hasConsent)
        AuthHooks::shared().onConsentMissing(door);
    return hasConsent;
}

bool doors::knock(SignInWay door)
{
    // The press is reported even if consent then turns out to be missing.
    AuthHooks::shared().onAuthTapped(door);
    return hasConsent(door);
}

Task<> doors::asGuest()
{
    return attempt(SignInWay::device, []() -> Task<> {
        showWait(Stage::checking);
        // The device id comes before the search for a way, so a refused keychain ends the attempt
        // without a preflight.
        co_await requireDeviceId();
        co_await prepareOrStop();
        // This is only reported; the guest sign-in goes on.
        if (SharedAuthKeychain::identityBeforeThisLaunch() == SharedAuthKeychain::DeviceIdentity::existed)
            AnomalyReporter::report("guest_door_open_with_identity");
        co_await signIn(SignInWay::device, AuthManner::door, [] { return authAsThisDevice(); });
    });
}

Task<> doors::withGoogle(std::function<void(bool)> isWithPerson)
{
    return attempt(SignInWay::google, [isWithPerson]() -> Task<> {
        const auto &provider = IdentityProviders::shared().google;
        // Checked before the preparation, so that a missing provider fails at once.
        if (!provider)
            throw DoorError(textKey("error_google_unavailable"));
        co_await AuthWaitProgress::shared().runTracked(prepareOrStop());
        isWithPerson(true);
        // The token is got outside of the operation given to signIn(), which then holds nothing
        // but the request and asks the person for nothing.
        const auto token = co_await provider();
        isWithPerson(false);
        co_await signIn(SignInWay::google, AuthManner::probing,
                        [token] { return api::authWithGoogle(token, identityOptions()); });
    });
}

Task<> doors::withApple()
{
    return attempt(SignInWay::apple, []() -> Task<> {
        const auto apple = co_await askApple();
        co_await signIn(SignInWay::apple, AuthManner::door, [apple] {
            return api::authWithApple(apple.identityToken, apple.fullName, apple.email, apple.authorizationCode,
                                      identityOptions());
        });
    });
}

Task<> doors::linkApple(std::optional<qint64> userId)
{
    return attempt(SignInWay::apple, [userId]() -> Task<> {
        const auto token = (co_await askApple()).identityToken;
        showWait(Stage::signingIn);
        // Linking keeps the present account, so it doesn't go through signIn() and
        // completeSignIn(), and has to compare the epoch itself.
        const AccountEpoch asked;
        const auto reply = co_await authReply<LinkAccountResponse>(AuthManner::door,
                                                                   [token] { return api::linkWithApple(token, {}); });
        // The account changed during the request, so the reply belongs to one that is no longer
        // shown. It is dropped as if cancelled.
        if (!asked.isCurrent())
            throw TaskCancelled();
        if (reply.success == false)
            throw APIError(APIError::InvalidResponse);
        // Compared only where both ids are known: 7 against 9 fails, but a reply without a user
        // passes.
        if (userId && reply.user && reply.user->id != userId)
            throw DoorError(textKey("auth_error_apple_linked_other_account"));
        AuthIdentityCache::markLinked(false, true, false);
        AuthHooks::shared().onAppleLinked();
        showWait(Stage::preparing);
    });
}

Task<MailedCode> doors::requestCode(QString email)
{
    // Knocks by itself, so the caller needn't. Without consent nothing is prepared or sent.
    if (!knock(SignInWay::email))
        throw TaviAuthConsentMissing();
    // The result is left unused on purpose: as in signInQuietly(), the request is tried without a
    // way too.
    co_await prepare();
    co_return co_await authReply<MailedCode>(
        AuthManner::quiet, [email]() -> Task<MailedCode> { co_return co_await start(mailCode(email)); });
}

Task<> doors::withCode(QString email, QString code, EmailCodeIntent intent)
{
    return signInQuietly(SignInWay::email, [=] {
        return api::verifyEmailCode(email, code, SharedAuthKeychain::getOrCreateDeviceId(), intent);
    });
}

Task<> doors::withPassword(QString email, QString password)
{
    return signInQuietly(SignInWay::email, [=] { return api::login(email, password); });
}

Task<> doors::withNewAccount(QString email, QString password, QString name)
{
    return signInQuietly(SignInWay::email, [=] { return api::registerAccount(email, password, name); });
}

Task<> doors::withMergeCode(std::optional<QString> token, std::optional<QString> shortCode)
{
    // The merge door differs from the e-mail one in that its failures are reported and its success
    // leaves the mailed code alone.
    return signInQuietly(SignInWay::merge, [=] { return api::loginWithQR(token, shortCode); });
}

Task<> doors::withPartnerLoginToken(QString token)
{
    // This goes round attempt(): no hook is told by it, and it shows no wait card. The epoch is
    // made before the exchange, so that it stands for the account at the time of asking.
    const AccountEpoch asked;
    co_await completeSignIn(co_await api::exchangeB2BToken(token, SharedAuthKeychain::getOrCreateDeviceId()),
                            SignInWay::partner, asked);
}
