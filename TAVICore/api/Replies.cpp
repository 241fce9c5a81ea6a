#include "TAVICore/api/Replies.h"

#include "Platform/json/Json.h"

JSON_FIELDS(SimpleResponse, success, message)
JSON_FIELDS(ErrorResponse, error, message, code, reason, limit, current, retryAfterSec, attemptsLeft, preview)

QString ErrorResponse::errorMessage() const
{
    return error.value_or(message.value_or("Unknown error"));
}
