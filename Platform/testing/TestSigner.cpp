/*
 * Makes an elliptic curve key with OpenSSL, signs with it and turns it into DER and back. Copies
 * of a signer share one key until setPrivateKey() gives a copy another.
 */
#include "Platform/testing/TestSigner.h"

#include "Platform/trust/OpenSSL.h"

#include <openssl/evp.h>

TestSigner::TestSigner(const char *curve) : key_(EVP_EC_gen(curve), EVP_PKEY_free) {}

QByteArray TestSigner::publicKey() const
{
    return toDER(i2d_PUBKEY, static_cast<const EVP_PKEY *>(key_.get()));
}

QByteArray TestSigner::sign(const QByteArray &message) const
{
    const OpenSSLOwned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, static_cast<EVP_PKEY *>(key_.get()));
    std::array<uchar, 256> signature;
    // Goes in as the room there is and comes out as the bytes used, since DER signatures vary in
    // length.
    auto length = signature.size();
    EVP_DigestSign(context.get(), signature.data(), &length, reinterpret_cast<const uchar *>(message.constData()),
                   size_t(message.size()));
    return QByteArray(reinterpret_cast<const char *>(signature.data()), qsizetype(length));
}

QByteArray TestSigner::privateKey() const
{
    return toDER(i2d_PrivateKey, static_cast<const EVP_PKEY *>(key_.get()));
}

bool TestSigner::setPrivateKey(const QByteArray &der)
{
    const auto *bytes = reinterpret_cast<const uchar *>(der.constData());
    auto *key = d2i_AutoPrivateKey(nullptr, &bytes, der.size());
    // Bytes that do not parse leave the present key in place.
    if (key)
        key_.reset(key, EVP_PKEY_free);
    return key;
}
