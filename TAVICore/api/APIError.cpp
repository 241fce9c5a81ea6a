/*
 * Makes the errors of the service API and puts them into words: errorDescription() for the person,
 * what() for the logs. Each factory fills in the fields that its kind has, and the texts are
 * chosen by kind first and by those fields second. Network and decoding errors also carry their
 * cause, from which the URL error and the reachability verdict are drawn.
 */
#include "TAVICore/api/APIError.h"

#include "Platform/http/URLError.h"
#include "Platform/tasks/TaskErrors.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/reachability/ReachabilityProbe.h"

static QString textOfStatus(int status)
{
    switch (status) {
    case 401:
        return localized("auth_required");
    case 403:
        return localized("connection_unavailable");
    case 404:
        return localized("auth_not_found");
    case 409:
        return localized("auth_conflict");
    case 429:
        return localized("too_many_requests");
    default:
        // So 503 gives "server_unavailable", while 400, or the 0 that stands for no status, gives
        // "connection_failed".
        return status >= 500 && status < 600 ? localized("server_unavailable") : localized("connection_failed");
    }
}

// The parameter only selects the overload. The names stand in the order of the enum, so a new kind
// needs its name at the same position.
const QStringList &textsOf(APIError::Kind)
{
    static const QStringList texts =
        QString("httpError serverError invalidURL networkError invalidResponse decodingError unauthorized "
                "accountNotAllowed deviceLimitReached deviceIdUnavailable emailCodeInvalid emailCodeExpired "
                "emailCodeTooManyAttempts emailCodeNotRequested emailCodeRateLimited emailBelongsToAnotherAccount "
                "sessionGoneDuringCodeEntry")
            .split(' ');
    return texts;
}

APIError::APIError(Kind kind) : kind(kind)
{
    // Set here because this kind has no factory of its own, and readers of httpStatusCode shall
    // find the status all the same.
    if (kind == Unauthorized)
        httpStatusCode = 401;
}

APIError APIError::httpError(int statusCode)
{
    APIError error(HttpError);
    error.httpStatusCode = statusCode;
    return error;
}

APIError APIError::serverError(int statusCode, const QString &message, const std::optional<QString> &code)
{
    APIError error(ServerError);
    error.httpStatusCode = statusCode;
    error.message = message;
    error.serverCode = code;
    return error;
}

APIError APIError::accountNotAllowed(int statusCode, const QString &code)
{
    APIError error(AccountNotAllowed);
    error.httpStatusCode = statusCode;
    error.serverCode = code;
    return error;
}

APIError APIError::deviceLimitReached(qint64 limit, qint64 current)
{
    APIError error(DeviceLimitReached);
    error.httpStatusCode = 403;
    error.limit = limit;
    error.current = current;
    return error;
}

// Outside a handler the default argument yields a null pointer; the error is then without a cause,
// and what() leaves that part out.
APIError APIError::networkError(std::exception_ptr cause)
{
    APIError error(NetworkError);
    error.cause = std::move(cause);
    return error;
}

APIError APIError::decodingError(std::exception_ptr cause)
{
    APIError error(DecodingError);
    error.cause = std::move(cause);
    return error;
}

QString APIError::errorDescription() const
{
    switch (kind) {
    case HttpError:
        return textOfStatus(httpStatusCode.value_or(0));
    case ServerError:
        // The service's own words go first, and they are not translated here. Without them the
        // status decides; a missing status compares as less than 500 and so gives "error_unknown".
        if (!message.isEmpty())
            return message;
        return httpStatusCode >= 500 ? localized("server_unavailable") : localized("error_unknown");
    case InvalidURL:
        return localized("error_invalid_address");
    case InvalidResponse:
        return localized("error_invalid_response");
    case NetworkError:
    case DecodingError:
    case DeviceIdUnavailable:
        return localized("connection_failed");
    case Unauthorized:
        return localized("auth_required");
    case AccountNotAllowed:
        return localized("auth_account_not_allowed");
    case DeviceLimitReached:
        // A limit of 0, the field's initial value, means that there is no number to tell, so the
        // text without numbers is used.
        return limit > 0 ? localizedCount("error_device_limit_format", current, limit)
                         : localized("device_limit_reached");
    case EmailCodeInvalid:
        // With 2 attempts left the text counts them; with 0 or no number it only says that the
        // code was wrong.
        return attemptsLeft.value_or(0) > 0 ? localizedCount("email_code_wrong_attempts", *attemptsLeft)
                                            : localized("email_code_wrong");
    case EmailCodeExpired:
        return localized("email_code_expired");
    case EmailCodeTooManyAttempts:
        return localized("email_code_too_many_attempts");
    case EmailCodeNotRequested:
        return localized("email_code_not_requested");
    case EmailCodeRateLimited:
        return localized("email_code_rate_limited");
    case EmailBelongsToAnotherAccount:
        return localized("error_email_belongs_other");
    case SessionGoneDuringCodeEntry:
        return localized("email_code_session_gone");
    }
    // The switch has no default, so a compiler that warns of unhandled enum values points out a
    // new kind without a text.
    Q_UNREACHABLE();
}

std::optional<URLError> APIError::underlyingURLError() const
{
    return errorAs<URLError>(cause);
}

bool APIError::isServerUnreachable() const
{
    // The kind is tested first: any other kind is ruled out without asking the probe, even if it
    // carries a cause.
    return kind == NetworkError && ReachabilityProbe::classify(cause) == ReachabilityVerdict::unreachable;
}

const char *APIError::what() const noexcept
{
    QStringList parts{textOf(kind)};
    if (httpStatusCode)
        parts << QString::number(*httpStatusCode);
    if (serverCode)
        parts << *serverCode;
    if (cause)
        parts << describe(cause);
    // The bytes are kept in a member because the returned pointer must outlive this call. It holds
    // until what() is called again on this object or the object is gone.
    what_ = parts.join(' ').toUtf8();
    return what_.constData();
}
