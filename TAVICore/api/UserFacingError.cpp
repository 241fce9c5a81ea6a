/*
 * Turns a caught exception into a sentence fit for display. message() looks for connection
 * failures and timeouts first, then asks textFor() about an APIError. When textFor() returns
 * nullopt, the error goes to the log and the person gets the general sentence.
 */
#include "TAVICore/api/UserFacingError.h"

#include "Platform/http/URLError.h"
#include "Platform/tasks/TaskErrors.h"
#include "Platform/texts/Texts.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/log/AppLogger.h"

static std::optional<QString> textFor(const APIError &error)
{
    static const QHash<QString, const char *> byCode = {
        {"ACCOUNT_FROZEN", textKey("auth_account_not_allowed")},
        {"ACCOUNT_MERGED", textKey("auth_account_not_allowed")},
        {"EMAIL_BELONGS_TO_ANOTHER_ACCOUNT", textKey("auth_conflict")},
        {"EMAIL_TAKEN", textKey("auth_conflict")},
        {"IDENTITY_TAKEN", textKey("auth_conflict")},
        {"NOT_FOUND", textKey("auth_not_found")},
    };
    // HTTP and server errors go on to the lookups below. The four kinds after them have no text
    // and so end up in the log.
    switch (error.kind) {
    case APIError::HttpError:
    case APIError::ServerError:
        break;
    case APIError::InvalidURL:
    case APIError::InvalidResponse:
    case APIError::DecodingError:
    case APIError::DeviceIdUnavailable:
        return std::nullopt;
    default:
        return error.errorDescription();
    }
    // A missing or unknown code gives a null pointer here, which leaves the decision to the
    // status.
    if (const auto *key = byCode.value(error.serverCode.value_or("")))
        return localized(key);
    const int status = error.httpStatusCode.value_or(0);
    // Integer division takes in 500 to 599, as 503 / 100 is 5. A 404 without a known code gets no
    // text.
    if (status == 401 || status == 403 || status == 429 || status / 100 == 5)
        return APIError::httpError(status).errorDescription();
    return std::nullopt;
}

QString UserFacingError::message(const std::exception_ptr &error)
{
    if (errorAs<URLError>(error) || errorAs<TimedOut>(error))
        return localized("connection_failed");
    const auto ofService = errorAs<APIError>(error);
    if (const auto text = ofService ? textFor(*ofService) : std::nullopt)
        return *text;
    AppLogger::app.error("Unmapped error hidden from the user: %s", error);
    return localized("something_went_wrong");
}
