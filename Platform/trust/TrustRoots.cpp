#include "Platform/trust/TrustRoots.h"

#include "Platform/world/World.h"

TrustRoots &TrustRoots::shared()
{
    return World::shared<TrustRoots>();
}

TrustRoots::TrustRoots(Roots roots) : store_(X509_STORE_new())
{
    if (roots == Roots::None)
        return;
    // Reading the file of all roots holds the loop for 40 ms; from a folder that is sorted by their hashes only the one
    // that is needed is read.
    const auto folder = qEnvironmentVariable(X509_get_default_cert_dir_env(), X509_get_default_cert_dir());
    if (qEnvironmentVariableIsSet(X509_get_default_cert_file_env()) || !QDirIterator(folder, {"*.0"}).hasNext()) {
        X509_STORE_set_default_paths(store_.get());
    } else {
        auto *lookup = X509_STORE_add_lookup(store_.get(), X509_LOOKUP_hash_dir());
        X509_LOOKUP_add_dir(lookup, nullptr, X509_FILETYPE_DEFAULT);
    }
}

void TrustRoots::add(const QSslCertificate &root)
{
    X509_STORE_add_cert(store_.get(), static_cast<X509 *>(root.handle()));
}
