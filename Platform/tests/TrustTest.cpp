/*
 * Checks the judging of certificate chains, key pins, signatures and Base64. The certificates and
 * keys are made on the spot by test authorities and signers. evaluateTrust() gives the whole chain
 * up to its root or an empty list, so emptiness is the refusal. Roots are either added to
 * TrustRoots::shared() or found through OpenSSL's environment variables; the latter are set in a
 * process of their own.
 */
#include "Platform/trust/Trust.h"
#include "Platform/files/Files.h"
#include "Platform/testing/OtherProcess.h"
#include "Platform/testing/TestAuthority.h"
#include "Platform/testing/TestSigner.h"
#include "Platform/testing/TestWorld.h"
#include "Platform/trust/Base64.h"
#include "Platform/trust/Signature.h"
#include "Platform/trust/TrustRoots.h"

#include <gtest/gtest.h>

TEST(TrustTest, GivesTheValidatedChainOrNothing)
{
    const TestWorld world;
    const TestAuthority root;
    const auto authority = root.intermediate("Intermediate");
    const QDate past(2021, 1, 1);
    TrustRoots::shared().add(root.certificate());

    const auto good = authority.issue({"api.example", "*.wild.example", "127.0.0.1", "::1"});
    // The capitals show that the host is compared without regard to case.
    const auto chain = evaluateTrust(good.chain, "API.example");
    // The issued chain leaves the root out; evaluation appends the one it found.
    EXPECT_EQ(chain, good.chain + QList{root.certificate()});
    for (const char *host : {"api.example", "a.wild.example", "127.0.0.1", "::1"})
        EXPECT_FALSE(evaluateTrust(good.chain, host).isEmpty()) << host;
    // A wildcard stands for exactly one label: it covers a.wild.example, but neither
    // a.b.wild.example nor wild.example. A host that is empty or holds a space matches nothing.
    for (const char *host : {"other.example", "a.b.wild.example", "wild.example", "127.0.0.2", "", "a b"})
        EXPECT_TRUE(evaluateTrust(good.chain, host).isEmpty()) << host;

    const auto stray = TestAuthority("Stray").issue({"stray.example"}).chain;
    // A certificate that does not belong to the path is left out of the result and does not spoil
    // it.
    EXPECT_EQ(evaluateTrust(good.chain + stray, "api.example"), chain);

    // The certificates in these rows name the right host, so a refusal comes from the cause given
    // and not from the name.
    const std::pair<const char *, QList<QSslCertificate>> refused[] = {
        {"nothing presented", {}},
        {"intermediate missing", {good.chain.first()}},
        {"another root", TestAuthority().issue({"api.example"}).chain},
        {"expired", root.issue({"api.example"}, {.validUntil = past}).chain},
        {"not yet valid", root.issue({"api.example"}, {.validFrom = {2090, 1, 1}}).chain},
        {"for clients", root.issue({"api.example"}, {.forServers = false}).chain},
        {"expired intermediate", root.intermediate("Old", {.validUntil = past}).issue({"api.example"}).chain},
    };
    for (const auto &[what, presented] : refused)
        EXPECT_TRUE(evaluateTrust(presented, "api.example").isEmpty()) << what;
}

TEST(TrustTest, FindsARootOfTheSystemByItsHashAndElseInTheFileOfAll)
{
    const TestAuthority sorted("Sorted"), listed("Listed");
    const QTemporaryDir folder;
    const auto hash = X509_subject_name_hash(static_cast<X509 *>(sorted.certificate().handle()));
    // OpenSSL looks in its folder for the hash of the subject name as eight hex digits, with zeros
    // in front, followed by ".0".
    Files::replace(folder.filePath(QString("%1.0").arg(hash, 8, 16, QChar('0'))), sorted.certificate().toPem());
    Files::replace(folder.filePath("all"), listed.certificate().toPem());
    // Runs apart, so that the variables do not reach the other tests. They are set before the
    // World is made.
    OtherProcess program([&] {
        qputenv("SSL_CERT_FILE", folder.filePath("all").toUtf8());
        qputenv("SSL_CERT_DIR", folder.path().toUtf8());
        const World world;
        const auto isTrusted = [](const TestAuthority &root) {
            return !evaluateTrust(root.issue({"api.example"}).chain, "api.example").isEmpty();
        };
        EXPECT_TRUE(isTrusted(sorted));
        EXPECT_TRUE(isTrusted(listed));
        // Stands in neither the folder nor the file, which shows that the two hits above were not
        // accepted blindly.
        EXPECT_FALSE(isTrusted(TestAuthority("Other")));
    });
    EXPECT_TRUE(program.join());
}

TEST(TrustTest, PinsAreDigestsOfThePublicKey)
{
    const TestAuthority root;
    for (const auto algorithm : {QSsl::Ec, QSsl::Rsa}) {
        const auto certificate = root.issue({"api.example"}, {.key = algorithm}).chain.first();
        // The digest covers only the public key in DER form, so another certificate with the same
        // key has the same pin.
        const auto digest =
            QCryptographicHash::hash(certificate.publicKey().toDer(), QCryptographicHash::Sha256).toBase64();
        EXPECT_EQ(publicKeyPin(certificate), digest);
        // 32 bytes of SHA-256 make 44 characters of Base64, padding included.
        EXPECT_EQ(digest.size(), 44);
    }
}

TEST(TrustTest, TellsBadKeysAndBadFormsFromForgeries)
{
    const TestSigner signer;
    const TestSigner wideSigner("P-384");
    const QByteArray message = "document";
    const auto signature = signer.sign(message);
    EXPECT_EQ(checkSignature(message, signature, signer.publicKey()), SignatureCheck::Valid);
    EXPECT_EQ(checkSignature("documenT", signature, signer.publicKey()), SignatureCheck::Mismatch);
    // A well-formed key of somebody else is a mismatch, not a bad key.
    EXPECT_EQ(checkSignature(message, signature, TestSigner().publicKey()), SignatureCheck::Mismatch);
    EXPECT_EQ(checkSignature(message, signature + "x", signer.publicKey()), SignatureCheck::BadForm);
    EXPECT_EQ(checkSignature(message, {}, signer.publicKey()), SignatureCheck::BadForm);
    EXPECT_EQ(checkSignature(message, signature, signer.publicKey().chopped(1)), SignatureCheck::BadKey);
    // The signature fits its key and message, yet the P-384 curve itself is refused.
    EXPECT_EQ(checkSignature(message, wideSigner.sign(message), wideSigner.publicKey()), SignatureCheck::BadKey);
}

TEST(TrustTest, Base64IsWholeOrNothing)
{
    EXPECT_EQ(decodeBase64("YWI="), "ab");
    // Empty input is valid and gives an empty value, unlike the nullopt for the malformed texts
    // below.
    EXPECT_EQ(decodeBase64(""), "");
    // In turn: missing padding, a space, a line break at the end, the URL alphabet, a lone
    // character that cannot fill a byte, and data after the padding.
    for (const char *text : {"YWI", "YW I=", "YWI=\n", "YW-_", "Y===", "YWI=YWI="})
        EXPECT_EQ(decodeBase64(text), std::nullopt) << text;
}
