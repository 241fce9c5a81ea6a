#pragma once

/// A key of a test's own, for documents that only their signature makes trustworthy.
class TestSigner {
public:
    explicit TestSigner(const char *curve = "P-256");

    /// DER SubjectPublicKeyInfo.
    QByteArray publicKey() const;
    /// ECDSA with SHA-256, in DER form.
    QByteArray sign(const QByteArray &message) const;

    /// In DER form, for a key that is to outlive its process. Setting fails for bytes that are no key.
    QByteArray privateKey() const;
    bool setPrivateKey(const QByteArray &der);

private:
    friend class TestAuthority;

    std::shared_ptr<void> key_;
};
