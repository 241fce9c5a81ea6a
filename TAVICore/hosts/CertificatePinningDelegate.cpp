#include "TAVICore/hosts/CertificatePinningDelegate.h"

#include "Platform/trust/Trust.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/hosts/APIHosts.h"
#include "TAVICore/hosts/SignedAPIHosts.h"
#include "TAVICore/log/AppLogger.h"

TrustAnswer CertificatePinningDelegate::operator()(const QString &host, const QList<QSslCertificate> &presented) const
{
    if (!APIHosts::shared().isAPIHost(host))
        return TrustAnswer::Default;
    const auto chain = evaluateTrust(presented, host);
    if (chain.isEmpty())
        return TrustAnswer::Cancel;
    if (matchesPin(chain, host))
        return TrustAnswer::Use;
    AppLogger::ssl.error("Certificate pinning validation failed for %@", host);
    return TrustAnswer::Cancel;
}

bool CertificatePinningDelegate::matchesPin(const QList<QSslCertificate> &chain, const QString &host)
{
    const auto carries = [](const QSslCertificate &certificate, const QStringList &pins) {
        return pins.contains(QString::fromLatin1(publicKeyPin(certificate)));
    };
    const auto signedHost = SignedAPIHosts::shared().host(host);
    if (signedHost && !signedHost->spki.isEmpty() && !carries(chain.value(0), signedHost->spki)) {
        AppLogger::ssl.error("Leaf SPKI of %@ is not in the signed api_hosts document", host);
        return false;
    }
    return std::ranges::any_of(
        chain, [&](const auto &certificate) { return carries(certificate, BrandConfig::current().apiKeyPins); });
}
