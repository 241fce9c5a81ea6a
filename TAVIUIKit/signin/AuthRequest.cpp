/*
 * Sends a door's request, repeats it when the network brings no answer, and may then search for
 * another way to the service through AuthHooks. Each try goes through tryOnce(), which returns a
 * network failure so that the caller can go on, and throws everything else, so a refusal or a
 * cancellation ends the whole run. The open manners report on the shared AuthWaitProgress and to
 * the progress hook; the quiet one touches neither.
 */
#include "TAVIUIKit/signin/AuthRequest.h"

#include "Platform/http/URLError.h"
#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/account/CurrentAccount.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/reachability/ReachabilityProbe.h"
#include "TAVIUIKit/signin/AuthErrors.h"
#include "TAVIUIKit/signin/AuthHooks.h"
#include "TAVIUIKit/signin/AuthWaitProgress.h"

namespace {

using Operation = std::function<Task<>()>;
using Stage = AuthWaitProgress::Stage;

// If a door's request times out twice, the search starts after 8 + 1 + 8 = 17 seconds, the middle
// one being the pause between the tries.
constexpr auto directLimit = 8s, quietLimit = 12s, fallbackLimit = 15s;

std::exception_ptr networkError(URLError::Code code)
{
    return std::make_exception_ptr(APIError::networkError(std::make_exception_ptr(URLError(code))));
}

/// Nothing when an answer came; the failure when none did. Throws all else.
Task<std::exception_ptr> tryOnce(Seconds limit, Operation request)
{
    std::exception_ptr failure;
    try {
        co_await withTimeout(limit, request());
    } catch (const TimedOut &) {
        // A time-out gets the same wrapping as a transport error, since isAuthNetworkRetriable()
        // and isAuthServerSilent() look only inside network errors.
        failure = networkError(URLError::TimedOut);
    } catch (const APIError &) {
        failure = std::current_exception();
    }
    // This is asked before the failure is judged, because a cancelled request may also end as a
    // network error and would then be repeated.
    if (co_await isCancelled())
        throw TaskCancelled();
    // An answer such as a 401 leaves here at once; asking again wouldn't change it.
    if (failure && !isAuthNetworkRetriable(failure))
        std::rethrow_exception(failure);
    co_return failure;
}

void showNote(const std::optional<QString> &note)
{
    AuthWaitProgress::shared().setNote(note.value_or(""));
    AuthHooks::shared().onAuthProgressNote(note);
}

Task<bool> serverLooksUnreachable()
{
    if (const auto &probe = AuthHooks::shared().reachabilityProbeHook)
        co_return co_await probe();
    co_return co_await ReachabilityProbe::probe(BrandInfo::apiBaseURL() + "/subscription/plans", 8s, 3s)
        == ReachabilityVerdict::unreachable;
}

/// Throws the failure that has led here when there is no other way.
Task<> fallBack(Operation request, std::exception_ptr failure)
{
    // onServerUnreachable must be set: runOpenly() makes sure of that before both of its calls.
    const auto &hooks = AuthHooks::shared();
    auto &wait = AuthWaitProgress::shared();
    if (co_await isCancelled())
        throw TaskCancelled();
    AppLogger::auth.info("Direct auth unreachable for ~8s — falling back to the service tunnel");
    showNote(localized("auth_note_zuriru"));
    wait.advance(Stage::bypass);
    hooks.onServerUnreachableWillRetry();
    try {
        const bool isReady = co_await hooks.onServerUnreachable();
        if (co_await isCancelled())
            throw TaskCancelled();
        wait.setBypassFailed(!isReady);
        if (isReady) {
            wait.advance(Stage::signingIn);
            // A success makes the failure null. If no way was found, the failure that was passed
            // in stays and is thrown at the end.
            failure = co_await tryOnce(fallbackLimit, request);
        }
    } catch (const std::exception &) {
        failure = std::current_exception();
    }
    const auto refusal = errorAs<APIError>(failure);
    // A refusal proves that the service was reached: a 401 reports true, while a time-out, a
    // cancellation or an exception from the hook reports false.
    hooks.onServerUnreachableDidFinish(!failure || (refusal && refusal->kind != APIError::NetworkError));
    if (failure)
        std::rethrow_exception(failure);
}

Task<> runOpenly(Operation request, bool probesFirst)
{
    const bool hasFallback = AuthHooks::shared().onServerUnreachable && mayFindWay();
    if (probesFirst && hasFallback && co_await serverLooksUnreachable())
        co_return co_await fallBack(request, networkError(URLError::CannotConnectToHost));

    const auto first = co_await tryOnce(directLimit, request);
    if (!first)
        co_return;
    showNote(authRetryNote(first, 1));
    if (!co_await sleep(1s))
        throw TaskCancelled();
    const auto second = co_await tryOnce(directLimit, request);
    if (!second)
        co_return;
    // When probing, one silent try of the two is enough to go on to the search; otherwise the
    // second try decides.
    if (!hasFallback || !(isAuthServerSilent(second) || (probesFirst && isAuthServerSilent(first))))
        std::rethrow_exception(second);
    co_await fallBack(request, second);
}

Task<> runQuietly(Operation request)
{
    auto failure = co_await tryOnce(quietLimit, request);
    // A silent service goes straight to the search, after 12 seconds rather than 12 + 1 + 12 = 25.
    // If the pause is cut short, the first failure stands.
    if (failure && !isAuthServerSilent(failure) && co_await sleep(1s))
        failure = co_await tryOnce(quietLimit, request);

    const auto &hooks = AuthHooks::shared();
    const auto &findWay = hooks.onServerUnreachableQuiet ? hooks.onServerUnreachableQuiet : hooks.onServerUnreachable;
    // If no way is found, the last failure is kept and thrown below.
    if (isAuthServerSilent(failure) && findWay && mayFindWay() && co_await findWay())
        failure = co_await tryOnce(fallbackLimit, request);
    if (failure)
        std::rethrow_exception(failure);
}

} // namespace

bool mayFindWay()
{
    return !CurrentAccount::shared().isSignedIn();
}

Task<> runAuthRequest(AuthManner manner, std::function<Task<>()> request)
{
    if (manner == AuthManner::quiet)
        co_return co_await runQuietly(request);
    const auto run = runOpenly(request, manner == AuthManner::probing);
    // This waits for the end without taking the outcome, so the note is cleared after a failure
    // too. Only result() passes that failure on.
    co_await run.ended();
    // The card of a cancelled request is another's by now.
    if (!co_await isCancelled())
        showNote({});
    run.result();
}

void throwNoRoute()
{
    // Having the form of a failed request, it counts as retriable for AuthHooks::handOn() and gets
    // a network text from authObstacleText().
    std::rethrow_exception(networkError(URLError::CannotConnectToHost));
}
