#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"
#include "Platform/vpn/TunnelValues.h"

#include <QJsonObject>

/// The verdict on whether traffic flows through the tunnel.
struct TrafficCheck {
    bool ok = false;
    /// The HTTP status of the service's last answer.
    std::optional<int> status;
    std::optional<bool> viaZuriru;
    qint64 ms = 0;
    /// How often the service was asked.
    int tries = 0;
    /// What proved the traffic: "alive" or "bytes".
    std::optional<QString> by;
    /// The time limit and the kind of network, set only by the check after a connect.
    std::optional<double> limitSec;
    std::optional<QString> net;

    /// The verdict as facts for the context of a client event.
    QJsonObject fields() const;
};

/// Asks the service whether it is alive and watches the tunnel's inbound bytes, until either proves traffic or the
/// time is up. Cancelled, it ends at once as failed.
Task<TrafficCheck> awaitTrafficCheck(Seconds limit, qint64 minBytes,
                                     std::function<Task<std::optional<TunnelTraffic>>()> traffic);
