/*
 * Sends a request to a given address while the URL keeps naming the host, and has the certificate
 * judged by that name. perform() sets address and limit, picks a session and reports a timeout as
 * a URLError; judge() decides on the server and, unlike CertificatePinningDelegate's own operator,
 * has no default answer.
 */
#include "TAVICore/hosts/DirectIPHTTPClient.h"

#include "Platform/network/Address.h"
#include "Platform/tasks/Timing.h"
#include "Platform/trust/Trust.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandInfo.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/CertificatePinningDelegate.h"

static TrustAnswer judge(const QString &host, const QList<QSslCertificate> &presented)
{
    // Whoever is asked here is the service, by whatever name.
    const auto expected = APIHosts::shared().isAPIHost(host) ? host : BrandInfo::apiHost();
    // A chain that isn't trusted comes back empty, and matchesPin() finds no pin in it, so the
    // answer is Cancel.
    const auto chain = evaluateTrust(presented, expected);
    return CertificatePinningDelegate::matchesPin(chain, expected) ? TrustAnswer::Use : TrustAnswer::Cancel;
}

DirectIPHTTPClient &DirectIPHTTPClient::shared()
{
    return World::shared<DirectIPHTTPClient>();
}

DirectIPHTTPClient::DirectIPHTTPClient()
    : session_({.trust = judge, .route = APIHosts::shared().route, .followsRedirects = false})
{
}

Task<Response> DirectIPHTTPClient::perform(Request request, QString ip, Seconds limit)
{
    if (parseAddress(ip).isNull())
        throw URLError(URLError::Other, "bad ip " + ip);
    request.address = ip;
    request.timeLimit = limit;
    auto &session = APIHosts::shared().needsShortHello(hostOf(request.url)) ? session_.twin() : session_;
    try {
        co_return co_await withTimeout(limit, session.send(request));
    } catch (const TimedOut &) {
        throw URLError(URLError::TimedOut);
    } catch (const URLError &error) {
        // Cancelled is let through to the end of the method, because C++ allows no co_await inside
        // a handler and telling the two causes apart needs one.
        if (error.code != URLError::Cancelled)
            throw;
    }
    // Either we were cancelled, or the server was refused.
    throw URLError(co_await isCancelled() ? URLError::Cancelled : URLError::SecureConnectionFailed);
}
