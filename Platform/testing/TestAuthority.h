#pragma once

#include "Platform/testing/TestSigner.h"

#include <QSslCertificate>
#include <QSslKey>

/// What a server under test presents: its certificate, then those that lead to the root, and its key.
struct TestIdentity {
    QList<QSslCertificate> chain;
    QSslKey key;
};

struct TestCertificateOptions {
    QSsl::KeyAlgorithm key = QSsl::Ec;
    QDate validFrom{2020, 1, 1};
    QDate validUntil{2100, 1, 1};
    bool forServers = true;
};

/// A certificate authority that a test makes for itself. Put its root in place of the system's with
/// TrustRoots, and give its identities to the servers of the test.
///
///     const TestAuthority authority;
///     const auto server = authority.issue({"api.example", "127.0.0.1"});
class TestAuthority {
public:
    explicit TestAuthority(const QString &name = QStringLiteral("Test Root"), const TestSigner &key = TestSigner());

    /// An authority that this one vouches for; its identities carry its certificate along.
    TestAuthority intermediate(const QString &name, const TestCertificateOptions &options = {}) const;

    /// A certificate for host names and literal addresses.
    TestIdentity issue(const QStringList &names, const TestCertificateOptions &options = {}) const;

    QSslCertificate certificate() const { return certificate_; }

private:
    TestAuthority(QSslCertificate certificate, std::shared_ptr<void> key, QList<QSslCertificate> chain);

    QSslCertificate certificate_;
    std::shared_ptr<void> key_;
    /// From this authority up to the last one below the root.
    QList<QSslCertificate> chain_;
};
