/*
 * Reads from a failed request's exception whether a server was reached, whether trust was the
 * reason, and which word goes into a report. An exception that holds no URLError gives false,
 * false and "other".
 */
#include "TAVICore/hosts/TransportFailure.h"

#include "Platform/http/URLError.h"
#include "Platform/tasks/TaskErrors.h"

bool reachedNobody(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    switch (known ? known->code : URLError::Other) {
    case URLError::CannotFindHost:
    case URLError::DNSLookupFailed:
    case URLError::CannotConnectToHost:
        return true;
    case URLError::SecureConnectionFailed:
        // With the flag set, a server was there and its certificate was judged; without it the
        // handshake failed before the request was sent.
        return !known->trustFailure;
    // Timeouts and lost connections end here too, since the request may have arrived and a second
    // one could act twice.
    default:
        return false;
    }
}

bool isTrustFailure(const std::exception_ptr &error)
{
    const auto known = errorAs<URLError>(error);
    return known && known->trustFailure;
}

QString outcomeOf(const std::exception_ptr &error)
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
