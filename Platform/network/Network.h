#pragma once

#include "Platform/network/ConnectionError.h"
#include "Platform/tasks/Task.h"
#include "Platform/values/Published.h"

#include <QHostAddress>

/// Which way a connection takes while a tunnel is up: the system's choice, or past the tunnel.
enum class Route { System, OutsideTunnel };

struct NetworkInterface {
    enum class Type { WiFi, Cellular, Wired, Loopback, Other };

    QString name;
    Type type = Type::Other;
    bool isTunnel = false;
    /// Up and running.
    bool isActive = false;
    QList<QHostAddress> addresses;
    quint64 receivedBytes = 0;
    quint64 sentBytes = 0;
};

/// How the device reaches the internet. A tunnel never counts, neither ours nor another's.
struct NetworkPath {
    enum class Status { Satisfied, Unsatisfied, RequiresConnection };
    struct Interface {
        QString name;
        NetworkInterface::Type type = NetworkInterface::Type::Other;
        bool operator==(const Interface &) const = default;
    };

    Status status = Status::Unsatisfied;
    /// The interfaces that lead out, the preferred one first.
    QList<Interface> interfaces;
    bool supportsIPv6 = false;
    /// The person pays for the traffic.
    bool isExpensive = false;

    bool isSatisfied() const { return status == Status::Satisfied; }
    bool operator==(const NetworkPath &) const = default;
};

/// The device's network: the path to the internet as it changes, the interfaces, and the addresses of
/// names. A test has one of its own (TestNetwork).
class Network {
public:
    static Network &shared();
    virtual ~Network() = default;

    Published<NetworkPath> path;
    /// The addresses that packets to the internet leave from: the tunnel's own while one is up. A connection
    /// that was made from others may lead nowhere.
    Published<QList<QHostAddress>> sources;

    virtual QList<NetworkInterface> interfaces() const = 0;

    /// All addresses of a host name, in the system's order; a literal address is its own. Throws
    /// ConnectionError when there is none.
    virtual Task<QList<QHostAddress>> resolve(QString host) = 0;

    /// The interface to bind to for a route; empty where the system chooses, or nothing leads out.
    QString interfaceFor(Route route) const;
};
