#include "TAVICore/events/ErrorReason.h"

#include "Platform/http/URLError.h"
#include "Platform/tasks/TaskErrors.h"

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

QString reasonOf(const std::exception_ptr &error)
{
    try {
        std::rethrow_exception(error);
    } catch (const HasReason &known) {
        return known.reason();
    } catch (const URLError &known) {
        return reasonOf(known.code);
    } catch (const TaskCancelled &) {
        return "cancelled";
    } catch (const TimedOut &) {
        return "timeout";
    } catch (...) {
        return "other";
    }
}
