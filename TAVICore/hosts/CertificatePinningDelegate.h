#pragma once

#include "Platform/http/Session.h"

/// Lets a session talk to the service's hosts only where they carry the service's own keys; other hosts are
/// judged as usual.
///
///     Session session({.trust = CertificatePinningDelegate()});
struct CertificatePinningDelegate {
    TrustAnswer operator()(const QString &host, const QList<QSslCertificate> &presented) const;

    /// Whether a chain that trust evaluation has built carries one of the brand's pins and, where the signed
    /// list pins this host, its own certificate one of those.
    static bool matchesPin(const QList<QSslCertificate> &chain, const QString &host);
};
