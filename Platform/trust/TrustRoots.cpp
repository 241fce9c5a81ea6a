#include "Platform/trust/TrustRoots.h"

#include "Platform/world/World.h"

TrustRoots &TrustRoots::shared()
{
    return World::shared<TrustRoots>();
}

TrustRoots::TrustRoots(Roots roots) : store_(X509_STORE_new()), hasAll_(roots == Roots::None)
{
    // From a folder that is sorted by their hashes only the one that is needed is read.
    if (!hasAll_)
        X509_LOOKUP_add_dir(X509_STORE_add_lookup(store_.get(), X509_LOOKUP_hash_dir()), nullptr,
                            X509_FILETYPE_DEFAULT);
}

bool TrustRoots::readAll()
{
    if (std::exchange(hasAll_, true))
        return false;
    X509_LOOKUP_load_file(X509_STORE_add_lookup(store_.get(), X509_LOOKUP_file()), nullptr, X509_FILETYPE_DEFAULT);
    return true;
}

void TrustRoots::add(const QSslCertificate &root)
{
    X509_STORE_add_cert(store_.get(), static_cast<X509 *>(root.handle()));
}
