/*
 * Turns an exception into a short word for reports by rethrowing it and letting the catch clauses
 * sort it by type. An error with HasReason names itself, while APIError and URLError go to the two
 * static overloads. An APIError of the network kind leads back into the public function with its
 * cause.
 */
#include "TAVICore/events/ErrorReason.h"

#include "Platform/http/URLError.h"
#include "Platform/push/PushService.h"
#include "Platform/tasks/TaskErrors.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/api/APIError.h"

static QString reasonOf(URLError::Code code)
{
    switch (code) {
    case URLError::Cancelled:
        return "cancelled";
    case URLError::TimedOut:
        return "timeout";
    case URLError::CannotFindHost:
    case URLError::DNSLookupFailed:
        return "dns";
    case URLError::CannotConnectToHost:
        return "cannot_connect";
    case URLError::NetworkConnectionLost:
        return "connection_lost";
    case URLError::NotConnectedToInternet:
    case URLError::InternationalRoamingOff:
    case URLError::CallIsActive:
    case URLError::DataNotAllowed:
        return "no_internet";
    case URLError::SecureConnectionFailed:
    case URLError::ServerCertificateUntrusted:
    case URLError::ServerCertificateHasBadDate:
    case URLError::ServerCertificateNotYetValid:
    case URLError::ServerCertificateHasUnknownRoot:
        return "tls";
    case URLError::BadServerResponse:
    case URLError::CannotParseResponse:
        return "bad_response";
    case URLError::Other:
        return "network";
    }
}

static QString reasonOf(const APIError &error)
{
    switch (error.kind) {
    case APIError::NetworkError:
        // The cause says more than the wrapper: a URLError with TimedOut inside gives "timeout".
        // Without a cause the word is "network".
        return error.cause ? reasonOf(error.cause) : "network";
    case APIError::HttpError:
    case APIError::ServerError:
        // Status 503 gives "http_503", a missing status "http_0".
        return QString("http_%1").arg(error.httpStatusCode.value_or(0));
    case APIError::InvalidResponse:
    case APIError::DecodingError:
        return "bad_response";
    default:
        // An underscore goes between a small letter and the capital after it, so "NotFound" would
        // become "not_found". Capitals in a row stay together.
        static const QRegularExpression nextWord("(?<=[a-z])([A-Z])");
        return textOf(error.kind).replace(nextWord, "_\\1").toLower();
    }
}

QString reasonOf(const std::exception_ptr &error)
{
    try {
        // The pointer must not be null, which std::rethrow_exception doesn't allow.
        std::rethrow_exception(error);
    } catch (const HasReason &known) {
        // This clause comes first, so that an error's own word wins even if its type also fits a
        // later clause.
        return known.reason();
    } catch (const APIError &known) {
        return reasonOf(known);
    } catch (const URLError &known) {
        return reasonOf(known.code);
    } catch (const PushUnsupported &) {
        return "unsupported";
    } catch (const TaskCancelled &) {
        return "cancelled";
    } catch (const TimedOut &) {
        return "timeout";
    } catch (...) {
        return "other";
    }
}
