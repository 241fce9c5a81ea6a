/*
 * Sorts failed requests by how far they got, and so decides whether another host may be tried and
 * which word a report uses. shouldTryNextHost() builds on failureKind(); the other functions read
 * the error's code for themselves. An exception that holds no URLError counts as Other, which
 * forbids another try and is reported as "other".
 */
#include "TAVICore/hosts/APIHosts.h"

APIHosts::FailureKind APIHosts::failureKind(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    switch (known ? known->code : URLError::Other) {
    case URLError::CannotFindHost:
    case URLError::DNSLookupFailed:
    case URLError::CannotConnectToHost:
        return FailureKind::neverConnected;
    case URLError::SecureConnectionFailed:
        // Without the trust flag the handshake broke before a request could go out, so another
        // host may get it. With the flag, failureKind() rules out a further try.
        return known->trustFailure ? FailureKind::never : FailureKind::neverConnected;
    case URLError::TimedOut:
    case URLError::NetworkConnectionLost:
    case URLError::BadServerResponse:
    case URLError::CannotParseResponse:
        // The server may already have acted on the request, so shouldTryNextHost() also asks
        // whether the method may be repeated.
        return FailureKind::afterConnect;
    default:
        return FailureKind::never;
    }
}

bool APIHosts::shouldTryNextHost(const std::exception_ptr &error, const QString &method)
{
    const auto kind = failureKind(error);
    return kind == FailureKind::neverConnected || (kind == FailureKind::afterConnect && isIdempotent(method));
}

bool APIHosts::isNameUnreached(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    // Narrower than neverConnected: a failed TLS handshake doesn't count, since there the name was
    // resolved and a host answered.
    return known
        && (known->code == URLError::CannotFindHost || known->code == URLError::DNSLookupFailed
            || known->code == URLError::CannotConnectToHost);
}

bool APIHosts::isPinOrTrustFailure(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    // A host whose pin was refused leaves the others their chance.
    return known && known->trustFailure && known->code != URLError::Cancelled;
}

QString APIHosts::resultOutcome(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    switch (known ? known->code : URLError::Other) {
    case URLError::CannotFindHost:
    case URLError::DNSLookupFailed:
        return "dns";
    case URLError::CannotConnectToHost:
        return "connect";
    case URLError::SecureConnectionFailed:
        return known->trustFailure ? "pin" : "tls";
    case URLError::Cancelled: // what a refused pin looks like
    case URLError::ServerCertificateUntrusted:
    case URLError::ServerCertificateHasBadDate:
    case URLError::ServerCertificateNotYetValid:
    case URLError::ServerCertificateHasUnknownRoot:
        return "pin";
    case URLError::TimedOut:
        return "timeout";
    case URLError::NetworkConnectionLost:
        return "lost";
    default:
        return "other";
    }
}
