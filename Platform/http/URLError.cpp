#include "Platform/http/URLError.h"

static const char *textOf(URLError::Code code)
{
    switch (code) {
    case URLError::Cancelled:
        return "cancelled";
    case URLError::TimedOut:
        return "The request timed out.";
    case URLError::CannotFindHost:
        return "A server with the specified hostname could not be found.";
    case URLError::DNSLookupFailed:
        return "The name could not be looked up.";
    case URLError::CannotConnectToHost:
        return "Could not connect to the server.";
    case URLError::NetworkConnectionLost:
        return "The network connection was lost.";
    case URLError::NotConnectedToInternet:
        return "The Internet connection appears to be offline.";
    case URLError::SecureConnectionFailed:
        return "A secure connection to the server could not be made.";
    case URLError::BadServerResponse:
        return "There was a bad response from the server.";
    case URLError::CannotParseResponse:
        return "The server's response could not be read.";
    case URLError::ServerCertificateUntrusted:
        return "The certificate for this server is invalid.";
    case URLError::ServerCertificateHasBadDate:
        return "The certificate for this server has expired.";
    case URLError::ServerCertificateNotYetValid:
        return "The certificate for this server is not yet valid.";
    case URLError::ServerCertificateHasUnknownRoot:
        return "The certificate for this server was signed by an unknown authority.";
    case URLError::InternationalRoamingOff:
        return "International roaming is off.";
    case URLError::CallIsActive:
        return "A call is active.";
    case URLError::DataNotAllowed:
        return "Mobile data is not allowed.";
    case URLError::Other:
        break;
    }
    return "The request failed.";
}

URLError::URLError(Code code, const QString &text, bool trustFailure)
    : code(code), trustFailure(trustFailure), text_(text.isEmpty() ? QByteArray(textOf(code)) : text.toUtf8())
{
}
