/*
 * Decodes the key and the signature with OpenSSL before it verifies, so that bad input gets a
 * result of its own. The key is judged first, then the signature's form, and only then the
 * message; a bad key thus hides a bad signature.
 */
#include "Platform/trust/Signature.h"

#include "Platform/trust/OpenSSL.h"

#include <openssl/core_names.h>
#include <openssl/ec.h>

namespace {

bool isOnP256(const EVP_PKEY *key)
{
    std::array<char, 32> curve{};
    // A key without a named group, such as an RSA one, makes this call fail and so doesn't count
    // as on the curve.
    return EVP_PKEY_get_utf8_string_param(key, OSSL_PKEY_PARAM_GROUP_NAME, curve.data(), curve.size(), nullptr)
        && std::string_view(curve.data()) == "prime256v1";
}

} // namespace

SignatureCheck checkSignature(const QByteArray &message, const QByteArray &signature, const QByteArray &publicKey)
{
    const auto *keyBytes = reinterpret_cast<const uchar *>(publicKey.constData());
    const auto *keyEnd = keyBytes + publicKey.size();
    const OpenSSLOwned<EVP_PKEY, EVP_PKEY_free> key(d2i_PUBKEY(nullptr, &keyBytes, publicKey.size()));
    // Decoding moves the pointer past what it has read. Short of the end, there are trailing
    // bytes, and the key is refused.
    if (!key || keyBytes != keyEnd || !isOnP256(key.get()))
        return SignatureCheck::BadKey;

    const auto *form = reinterpret_cast<const uchar *>(signature.constData());
    const auto *formEnd = form + signature.size();
    const OpenSSLOwned<ECDSA_SIG, ECDSA_SIG_free> parsed(d2i_ECDSA_SIG(nullptr, &form, signature.size()));
    if (!parsed || form != formEnd)
        return SignatureCheck::BadForm;

    const OpenSSLOwned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get());
    const auto verdict =
        EVP_DigestVerify(context.get(), reinterpret_cast<const uchar *>(signature.constData()), signature.size(),
                         reinterpret_cast<const uchar *>(message.constData()), message.size());
    // An error can give a negative number, so only 1 counts as valid.
    return verdict == 1 ? SignatureCheck::Valid : SignatureCheck::Mismatch;
}
