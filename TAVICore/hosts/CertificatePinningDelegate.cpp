/*
 * Judges the certificates that a server presents. Hosts that APIHosts doesn't know get the default
 * answer; one of the service's must pass evaluateTrust() and then matchesPin(). The latter is
 * static, so that DirectIPHTTPClient holds its servers to the same pins.
 */
#include "TAVICore/hosts/CertificatePinningDelegate.h"

#include "Platform/process/DeployedSettings.h"
#include "Platform/trust/Trust.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/log/AppLogger.h"

namespace {

/// The world makes it once, and so the error is logged once.
struct MissingPinsNotice {
    MissingPinsNotice()
    {
        AppLogger::ssl.error("%s names no \"APIKeyPins\": every request to the service is refused",
                             DeployedSettings::path());
    }
};

} // namespace

TrustAnswer CertificatePinningDelegate::operator()(const QString &host, const QList<QSslCertificate> &presented) const
{
    if (!APIHosts::shared().isAPIHost(host))
        return TrustAnswer::Default;
    // Pins are sought in the evaluated chain, not in what was presented: a server can send along
    // certificates that have no part in its own chain.
    const auto chain = evaluateTrust(presented, host);
    if (chain.isEmpty()) {
        AppLogger::ssl.error("This system doesn't trust the certificate of %@, issued by \"%s\"", host,
                             presented.value(0).issuerDisplayName());
        return TrustAnswer::Cancel;
    }
    if (matchesPin(chain, host))
        return TrustAnswer::Use;
    AppLogger::ssl.error("Certificate pinning validation failed for %@", host);
    return TrustAnswer::Cancel;
}

bool CertificatePinningDelegate::matchesPin(const QList<QSslCertificate> &chain, const QString &host)
{
    if (BrandConfig::current().apiKeyPins.isEmpty())
        World::shared<MissingPinsNotice>();
    const auto carries = [](const QSslCertificate &certificate, const QStringList &pins) {
        return pins.contains(QString::fromLatin1(publicKeyPin(certificate)));
    };
    const auto signedHost = SignedAPIHosts::shared().host(host);
    // The signed list adds a condition to the brand's pins and doesn't replace them. It looks at
    // the leaf alone, and a host listed without pins skips it.
    if (signedHost && !signedHost->spki.isEmpty() && !carries(chain.value(0), signedHost->spki)) {
        AppLogger::ssl.error("Leaf SPKI of %@ is not in the signed api_hosts document", host);
        return false;
    }
    // A pin on an issuer in the chain is enough here. Without brand pins nothing matches, and the
    // server is refused.
    return std::ranges::any_of(
        chain, [&](const auto &certificate) { return carries(certificate, BrandConfig::current().apiKeyPins); });
}
