/*
 * Sorts the failures of a sign-in and picks the text that the screen shows for them. The
 * predicates build on one another: networkCause() finds the wrapped transport error, cancellations
 * are then taken out, and the silent service is singled out from what remains. For the texts,
 * authDoorErrorText() asks authObstacleText() first and reads the service's own answer if that
 * returns nothing. Nothing is stored here, but isOffline() looks at the network as it is at the
 * moment of the call.
 */
#include "TAVIUIKit/signin/AuthErrors.h"

#include "Platform/http/URLError.h"
#include "Platform/network/Network.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/events/AuthTelemetry.h"
#include "TAVICore/reachability/ReachabilityProbe.h"

/// What a network error wraps; nothing for any other.
static std::exception_ptr networkCause(const std::exception_ptr &error)
{
    const auto known = errorAs<APIError>(error);
    return known && known->kind == APIError::NetworkError ? known->cause : nullptr;
}

bool isAuthCancellation(const std::exception_ptr &error)
{
    const auto known = errorAs<APIError>(error);
    // An APIError is searched for the transport error inside it; another error is tried as a
    // transport error itself.
    const auto transport = known ? known->underlyingURLError() : errorAs<URLError>(error);
    // A transport error that is marked as cancelled but carries trustFailure stays a failure, so
    // that authObstacleText() can word it as untrusted.
    return errorAs<TaskCancelled>(error) || errorAs<TaskCancelled>(networkCause(error))
        || (transport && transport->code == URLError::Cancelled && !transport->trustFailure)
        || AuthTelemetry::isUserCancelled(error);
}

bool isAuthNetworkRetriable(const std::exception_ptr &error)
{
    // A cancelled request can come wrapped as a network error too, and must not be tried again.
    return networkCause(error) && !isAuthCancellation(error);
}

bool isAuthServerSilent(const std::exception_ptr &error)
{
    return isAuthNetworkRetriable(error)
        && ReachabilityProbe::classify(networkCause(error)) == ReachabilityVerdict::unreachable;
}

// A missing status arrives as 0, matches no branch and ends at the last line. The division groups
// 500 to 599: 503 / 100 is 5.
static QString textOfStatus(int status, const QString &message, SignInWay door)
{
    if (status == 401 || status == 404)
        return door == SignInWay::email ? localized("auth_error_wrong_credentials") : localized("auth_required");
    if (status == 403)
        return localized("auth_error_banned");
    if (status == 409)
        return localized("auth_error_conflict");
    if (status == 429)
        return localized("too_many_requests");
    if (status / 100 == 5)
        return localized("server_unavailable");
    return message.isEmpty() ? localized("error_unknown") : message;
}

static QString textOfKeychain(KeychainStatus status)
{
    switch (status) {
    case KeychainStatus::Done:
        return localized("auth_error_not_saved");
    case KeychainStatus::Missing:
        return localized("auth_error_no_keychain");
    case KeychainStatus::AfterLogin:
        return localized("auth_error_keychain_new");
    default:
        return localized("auth_error_keychain");
    }
}

static bool isOffline(const std::exception_ptr &error)
{
    // Either sign is enough, so an error that tells of a missing connection counts even if the
    // network is back by now.
    const auto transport = errorAs<URLError>(networkCause(error));
    return !Network::shared().path->isSatisfied() || (transport && transport->code == URLError::NotConnectedToInternet);
}

std::optional<QString> authObstacleText(const std::exception_ptr &error)
{
    if (const auto own = errorAs<DoorError>(error))
        return localized(own->key);
    if (const auto keychain = errorAs<KeychainRefused>(error))
        return textOfKeychain(keychain->status);
    if (AuthTelemetry::isAppleDoorFailure(error))
        return localized("auth_error_apple_unavailable");
    if (!networkCause(error))
        return {};
    // This comes before isOffline(), or a failure of trust would be worded as a connection
    // problem.
    if (const auto transport = errorAs<URLError>(networkCause(error)); transport && transport->trustFailure)
        return localized("auth_error_untrusted");
    return isOffline(error) ? localized("auth_error_network") : localized("auth_error_service_unreachable");
}

QString authDoorErrorText(const std::exception_ptr &error, SignInWay door)
{
    if (const auto text = authObstacleText(error))
        return *text;
    const auto known = errorAs<APIError>(error);
    // An error that is no APIError becomes InvalidResponse and takes the default branch, so known
    // is set wherever a case reads it.
    switch (known ? known->kind : APIError::InvalidResponse) {
    case APIError::ServerError:
        return textOfStatus(known->httpStatusCode.value_or(0), known->message, door);
    // No message is passed on here: a ServerError 422 can show the service's own words, while an
    // HttpError 422 shows error_unknown.
    case APIError::HttpError:
    case APIError::AccountNotAllowed:
        return textOfStatus(known->httpStatusCode.value_or(0), {}, door);
    case APIError::Unauthorized:
        return textOfStatus(401, {}, door);
    case APIError::DeviceLimitReached:
    case APIError::SessionGoneDuringCodeEntry:
        return known->errorDescription();
    case APIError::DeviceIdUnavailable:
        return localized("error_connection");
    default:
        return localized("error_unknown");
    }
}

QString authRetryNote(const std::exception_ptr &error, int attempt)
{
    return isOffline(error) ? localized("auth_note_no_network")
                            : localized("auth_note_retrying", localized("auth_note_server_silent"), attempt);
}
