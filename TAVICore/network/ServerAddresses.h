#pragma once

#include "Platform/tasks/TaskOwner.h"

/// The IPv4 addresses of the service's VPN servers, by which PublicIPGeoCache knows a lookup that left through the
/// tunnel. Nobody waits for the name service: who asks gets what is known, and old knowledge is renewed meanwhile.
class ServerAddresses {
public:
    using Hostnames = std::function<QStringList()>;

    /// Empty while none is known.
    const QSet<QString> &known(const Hostnames &hostnames);

private:
    Task<> resolve(QStringList hostnames);

    QSet<QString> addresses_;
    std::optional<double> resolvedAt_;
    bool isResolving_ = false;
    TaskOwner tasks_;
};
