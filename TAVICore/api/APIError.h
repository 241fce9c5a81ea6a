#pragma once

#include "TAVICore/account/EmailCodeMergePreview.h"

struct URLError;

/// Why an operation of the service API failed:
///
///     catch (const APIError &error) {
///         if (error.kind == APIError::EmailCodeInvalid)
///             …
///         show(error.errorDescription());
///     }
class APIError : public std::exception {
public:
    enum Kind {
        /// A status without a readable reason, and one with a reason that has no kind of its own.
        HttpError,
        ServerError,
        /// Nothing was sent, no reply came, or it was not what it should be.
        InvalidURL,
        NetworkError,
        InvalidResponse,
        DecodingError,
        /// From here on, the kinds concern the account and its sign-in.
        Unauthorized,
        AccountNotAllowed,
        DeviceLimitReached,
        /// The device's id can't be read before the keychain is unlocked.
        DeviceIdUnavailable,
        EmailCodeInvalid,
        EmailCodeExpired,
        EmailCodeTooManyAttempts,
        EmailCodeNotRequested,
        EmailCodeRateLimited,
        EmailBelongsToAnotherAccount,
        SessionGoneDuringCodeEntry,
    };

    explicit APIError(Kind kind);
    static APIError httpError(int statusCode);
    static APIError serverError(int statusCode, const QString &message, const std::optional<QString> &code = {});
    static APIError accountNotAllowed(int statusCode, const QString &code);
    static APIError deviceLimitReached(qint64 limit, qint64 current);
    /// Both carry the error that is being handled, or the one given.
    static APIError networkError(std::exception_ptr cause = std::current_exception());
    static APIError decodingError(std::exception_ptr cause = std::current_exception());

    Kind kind;
    /// The reply's status, where the kind has one.
    std::optional<int> httpStatusCode;
    /// The service's own code for the reason.
    std::optional<QString> serverCode;
    QString message;
    qint64 limit = 0;
    qint64 current = 0;
    std::optional<qint64> attemptsLeft;
    std::optional<qint64> retryAfterSec;
    std::optional<EmailCodeMergePreview> preview;
    std::exception_ptr cause;

    /// What the person is told, in the language of the moment.
    QString errorDescription() const;
    std::optional<URLError> underlyingURLError() const;
    /// What was sent contradicts what the service has.
    bool isConflict() const { return (kind == HttpError || kind == ServerError) && httpStatusCode == 409; }
    /// The device has a network, and yet the service gave no answer.
    bool isServerUnreachable() const;

    /// For logs: "serverError 409 EMAIL_TAKEN".
    const char *what() const noexcept override;

private:
    mutable QByteArray what_;
};

const QStringList &textsOf(APIError::Kind);
