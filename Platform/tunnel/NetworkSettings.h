#pragma once

#include <QStringList>

class JsonFields;

/// How an engine has set up its device. They are kept with the tunnel's state; nobody but the engine applies them.
struct NetworkSettings {
    /// The settings of one address family, in CIDR notation.
    struct IP {
        QStringList addresses;
        QStringList includedRoutes;
        QStringList excludedRoutes;

        bool operator==(const IP &) const = default;
        void fields(JsonFields &json);
    };

    QString remoteAddress;
    IP ipv4;
    IP ipv6;
    QStringList dnsServers;
    /// A host and a port, or empty.
    QString proxy;
    int mtu = 0;
    int overheadBytes = 0;

    bool operator==(const NetworkSettings &) const = default;
    void fields(JsonFields &json);
};
