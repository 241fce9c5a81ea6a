#pragma once

#include <openssl/x509.h>

#include <QSslCertificate>

/// Owns what an OpenSSL function has made, and frees it with the matching one:
///
///     const OpenSSLOwned<X509, X509_free> certificate(X509_new());
template <auto free> struct OpenSSLFree {
    template <class T> void operator()(T *object) const { free(object); }
};
template <class T, auto free> using OpenSSLOwned = std::unique_ptr<T, OpenSSLFree<free>>;

/// The DER form that one of OpenSSL's i2d functions gives.
template <class T> QByteArray toDER(int (*write)(const T *, uchar **), const T *object)
{
    QByteArray der(std::max(write(object, nullptr), 0), Qt::Uninitialized);
    auto *end = reinterpret_cast<uchar *>(der.data());
    if (!der.isEmpty())
        write(object, &end);
    return der;
}

inline QSslCertificate toCertificate(const X509 *certificate)
{
    return QSslCertificate(toDER(i2d_X509, certificate), QSsl::Der);
}

/// For a verification callback: what X509_STORE_CTX_get0_untrusted() gives is what the server presented.
inline QList<QSslCertificate> toCertificates(const STACK_OF(X509) * stack)
{
    QList<QSslCertificate> certificates;
    for (int i = 0; i < sk_X509_num(stack); ++i)
        certificates << toCertificate(sk_X509_value(stack, i));
    return certificates;
}
