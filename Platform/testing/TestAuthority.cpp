#include "Platform/testing/TestAuthority.h"

#include "Platform/trust/OpenSSL.h"

#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/x509v3.h>

#include <QHostAddress>

namespace {

std::shared_ptr<EVP_PKEY> makeKey(QSsl::KeyAlgorithm algorithm)
{
    return {algorithm == QSsl::Rsa ? EVP_RSA_gen(2048) : EVP_EC_gen("P-256"), EVP_PKEY_free};
}

QSslKey asQtKey(EVP_PKEY *key, QSsl::KeyAlgorithm algorithm)
{
    const OpenSSLOwned<BIO, BIO_free> memory(BIO_new(BIO_s_mem()));
    PEM_write_bio_PrivateKey(memory.get(), key, nullptr, nullptr, 0, nullptr, nullptr);
    char *text = nullptr;
    const auto length = BIO_get_mem_data(memory.get(), &text);
    return QSslKey(QByteArray(text, length), algorithm);
}

void setTime(ASN1_TIME *time, QDate date)
{
    ASN1_TIME_set(time, date.startOfDay(Qt::UTC).toSecsSinceEpoch());
}

void addExtension(X509 *certificate, int kind, const QByteArray &value)
{
    const OpenSSLOwned<X509_EXTENSION, X509_EXTENSION_free> extension(
        X509V3_EXT_conf_nid(nullptr, nullptr, kind, value.constData()));
    X509_add_ext(certificate, extension.get(), -1);
}

/// What differs between the certificates of authorities and of servers.
using Extensions = QList<std::pair<int, QByteArray>>;

/// Signed by the issuer, or by itself when there is none.
QSslCertificate makeCertificate(const QString &name, EVP_PKEY *key, const TestCertificateOptions &options,
                                const Extensions &extensions, const QSslCertificate &issuer, EVP_PKEY *issuerKey)
{
    const OpenSSLOwned<X509, X509_free> certificate(X509_new());
    X509_set_version(certificate.get(), X509_VERSION_3);
    uint32_t serial = 0;
    RAND_bytes(reinterpret_cast<uchar *>(&serial), sizeof serial);
    ASN1_INTEGER_set_uint64(X509_get_serialNumber(certificate.get()), serial);
    setTime(X509_getm_notBefore(certificate.get()), options.validFrom);
    setTime(X509_getm_notAfter(certificate.get()), options.validUntil);
    X509_set_pubkey(certificate.get(), key);
    auto *subject = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_UTF8, reinterpret_cast<const uchar *>(name.toUtf8().constData()),
                               -1, -1, 0);
    const auto *signer = issuer.isNull() ? certificate.get() : static_cast<X509 *>(issuer.handle());
    X509_set_issuer_name(certificate.get(), X509_get_subject_name(signer));
    for (const auto &[kind, value] : extensions)
        addExtension(certificate.get(), kind, value);
    X509_sign(certificate.get(), issuerKey, EVP_sha256());
    return toCertificate(certificate.get());
}

const Extensions ofAuthorities = {{NID_basic_constraints, "critical,CA:TRUE"},
                                  {NID_key_usage, "critical,keyCertSign,cRLSign"}};

} // namespace

TestAuthority::TestAuthority(const QString &name, const TestSigner &key) : key_(key.key_)
{
    auto *own = static_cast<EVP_PKEY *>(key_.get());
    certificate_ = makeCertificate(name, own, {}, ofAuthorities, QSslCertificate(), own);
}

TestAuthority::TestAuthority(QSslCertificate certificate, std::shared_ptr<void> key, QList<QSslCertificate> chain)
    : certificate_(std::move(certificate)), key_(std::move(key)), chain_(std::move(chain))
{
}

TestAuthority TestAuthority::intermediate(const QString &name, const TestCertificateOptions &options) const
{
    const auto key = makeKey(options.key);
    const auto certificate =
        makeCertificate(name, key.get(), options, ofAuthorities, certificate_, static_cast<EVP_PKEY *>(key_.get()));
    return {certificate, key, QList<QSslCertificate>{certificate} + chain_};
}

TestIdentity TestAuthority::issue(const QStringList &names, const TestCertificateOptions &options) const
{
    QStringList alternatives;
    for (const auto &name : names)
        alternatives << (QHostAddress(name).isNull() ? "DNS:" : "IP:") + name;
    const auto key = makeKey(options.key);
    const auto certificate = makeCertificate(names.value(0), key.get(), options,
                                             {{NID_subject_alt_name, alternatives.join(',').toUtf8()},
                                              {NID_ext_key_usage, options.forServers ? "serverAuth" : "clientAuth"}},
                                             certificate_, static_cast<EVP_PKEY *>(key_.get()));
    return {QList<QSslCertificate>{certificate} + chain_, asQtKey(key.get(), options.key)};
}
