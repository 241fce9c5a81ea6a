#pragma once

#include "Platform/trust/OpenSSL.h"

#include <openssl/x509.h>

#include <QSslCertificate>

/// The roots that evaluateTrust() accepts: the system's, or those that a test has added to none.
class TrustRoots {
public:
    static TrustRoots &shared();

    enum class Roots { OfTheSystem, None };
    explicit TrustRoots(Roots roots = Roots::OfTheSystem);

    void add(const QSslCertificate &root);
    /// Reads the file of all roots, which takes 40 ms. It may hold one whose own file only the system's administrator
    /// can read. False when it was read before.
    bool readAll();
    X509_STORE *store() const { return store_.get(); }

private:
    OpenSSLOwned<X509_STORE, X509_STORE_free> store_;
    bool hasAll_;
};
