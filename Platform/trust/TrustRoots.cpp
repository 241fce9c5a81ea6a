#include "Platform/trust/TrustRoots.h"

#include "Platform/world/World.h"

TrustRoots &TrustRoots::shared()
{
    return World::shared<TrustRoots>();
}

TrustRoots::TrustRoots() : store_(X509_STORE_new())
{
    X509_STORE_set_default_paths(store_.get());
}

std::shared_ptr<TrustRoots> TrustRoots::none()
{
    auto roots = std::make_shared<TrustRoots>();
    roots->store_.reset(X509_STORE_new());
    return roots;
}

void TrustRoots::add(const QSslCertificate &root)
{
    X509_STORE_add_cert(store_.get(), static_cast<X509 *>(root.handle()));
}
