#pragma once

#include <QSslCertificate>

/// Whether a TLS server is the host it claims to be, for HTTP sessions and connections alike: gives the
/// chain from its certificate to a trusted root, or nothing. What the server presented may hold stray
/// certificates; only this chain is fit for tests of pins.
QList<QSslCertificate> evaluateTrust(const QList<QSslCertificate> &presented, const QString &host);

/// The SHA-256 digest of a certificate's public key (SubjectPublicKeyInfo), in base64.
QByteArray publicKeyPin(const QSslCertificate &certificate);
