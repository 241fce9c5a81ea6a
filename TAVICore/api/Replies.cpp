/*
 * Ties the reply records to their JSON fields and draws an exception or a message text from them.
 */
#include "TAVICore/api/Replies.h"

#include "Platform/json/Json.h"
#include "TAVICore/api/APIError.h"

JSON_FIELDS(SimpleResponse, success, message)
JSON_FIELDS(ErrorResponse, error, message, code, reason, limit, current, retryAfterSec, attemptsLeft, preview)

void SimpleResponse::expectSuccess() const
{
    if (!success)
        throw APIError::serverError(200, message.value_or(QString()));
}

QString ErrorResponse::errorMessage() const
{
    // error goes before message; with neither, the text is null.
    return error.value_or(message.value_or(QString()));
}
