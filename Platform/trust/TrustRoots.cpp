#include "Platform/trust/TrustRoots.h"

#include "Platform/world/World.h"

TrustRoots &TrustRoots::shared()
{
    return World::shared<TrustRoots>();
}

TrustRoots::TrustRoots(Roots roots) : store_(X509_STORE_new())
{
    if (roots == Roots::OfTheSystem)
        X509_STORE_set_default_paths(store_.get());
}

void TrustRoots::add(const QSslCertificate &root)
{
    X509_STORE_add_cert(store_.get(), static_cast<X509 *>(root.handle()));
}
