/*
 * Checks a server's certificates with OpenSSL against the store of TrustRoots, and computes the
 * digest that pins are compared with. evaluateTrust() first tries findChain() with the roots that
 * the store finds by itself, and only after a failure has it read the file of all roots and tries
 * again. An empty list means failure, whether by a missing certificate, a wrong name, a passed
 * date or no way to a root.
 */
#include "Platform/trust/Trust.h"

#include "Platform/network/Address.h"
#include "Platform/time/Clock.h"
#include "Platform/trust/TrustRoots.h"

#include <openssl/x509v3.h>

namespace {

void freeAll(STACK_OF(X509) * certificates)
{
    sk_X509_pop_free(certificates, X509_free);
}

X509 *handleOf(const QSslCertificate &certificate)
{
    // The QSslCertificate keeps owning the handle: it must not be freed, nor used once the
    // certificate is gone.
    return static_cast<X509 *>(certificate.handle());
}

bool requireName(X509_VERIFY_PARAM *rules, const QString &host)
{
    if (!parseAddress(host).isNull())
        return X509_VERIFY_PARAM_set1_ip_asc(rules, host.toLatin1().constData()) == 1;
    // An empty name would switch the check off.
    const auto name = QUrl::toAce(host);
    X509_VERIFY_PARAM_set_hostflags(rules, X509_CHECK_FLAG_NEVER_CHECK_SUBJECT);
    return !name.isEmpty() && X509_VERIFY_PARAM_set1_host(rules, name.constData(), size_t(name.size())) == 1;
}

QList<QSslCertificate> findChain(const QList<QSslCertificate> &presented, const QString &host)
{
    const OpenSSLOwned<STACK_OF(X509), freeAll> others(sk_X509_new_null());
    // The first certificate is the server's own, and the others only help to build the chain. The
    // list can't be empty here, or sliced(1) would be out of range.
    for (const auto &certificate : presented.sliced(1)) {
        // The stack takes its own reference, which freeAll() gives back.
        if (!certificate.isNull())
            X509_add_cert(others.get(), handleOf(certificate), X509_ADD_FLAG_UP_REF);
    }
    const OpenSSLOwned<X509_STORE_CTX, X509_STORE_CTX_free> context(X509_STORE_CTX_new());
    X509_STORE_CTX_init(context.get(), TrustRoots::shared().store(), handleOf(presented.first()), others.get());

    X509_STORE_CTX_set_default(context.get(), "ssl_server");
    auto *rules = X509_STORE_CTX_get0_param(context.get());
    X509_VERIFY_PARAM_set_auth_level(rules, 2);
    X509_VERIFY_PARAM_set_time(rules, time_t(Clock::shared().now()));
    if (!requireName(rules, host) || X509_verify_cert(context.get()) != 1)
        return {};
    return toCertificates(X509_STORE_CTX_get0_chain(context.get()));
}

} // namespace

QList<QSslCertificate> evaluateTrust(const QList<QSslCertificate> &presented, const QString &host)
{
    if (presented.isEmpty() || presented.first().isNull())
        return {};
    const auto chain = findChain(presented, host);
    // readAll() is true only once, so later failures cost no second search.
    return chain.isEmpty() && TrustRoots::shared().readAll() ? findChain(presented, host) : chain;
}

QByteArray publicKeyPin(const QSslCertificate &certificate)
{
    if (certificate.isNull())
        return {};
    const auto key = toDER(i2d_X509_PUBKEY, X509_get_X509_PUBKEY(handleOf(certificate)));
    return QCryptographicHash::hash(key, QCryptographicHash::Sha256).toBase64();
}
