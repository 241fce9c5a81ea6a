#pragma once

#include "TAVICore/account/EmailCodeMergePreview.h"

/// The body of requests that say nothing: "{}".
struct EmptyRequest {
    void fields(JsonFields &) {}
};

/// A reply whose content doesn't matter, as long as it is JSON.
using EmptyResponse = QJsonValue;

/// The reply of operations that return no data.
struct SimpleResponse {
    bool success = false;
    std::optional<QString> message;

    /// Throws APIError without it, for what must not seem done when it isn't.
    void expectSuccess() const;
    void fields(JsonFields &json);
};

/// The body of failed replies, from which APIError is made.
struct ErrorResponse {
    std::optional<QString> error;
    std::optional<QString> message;
    std::optional<QString> code;
    std::optional<QString> reason;
    std::optional<qint64> limit;
    std::optional<qint64> current;
    std::optional<qint64> retryAfterSec;
    std::optional<qint64> attemptsLeft;
    std::optional<EmailCodeMergePreview> preview;

    QString errorMessage() const;
    void fields(JsonFields &json);
};
