#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/time/Clock.h"

#include <QJsonObject>

/// How far, and how fast, a connection to an entry or relay gets. It only measures: nothing is sent over it, so
/// any certificate will do.
struct PhaseProbe {
    qint64 ms = 0;
    /// "addr", "timeout", "other", or "posix", "dns" or "tls" with a number.
    std::optional<QString> err;

    bool ok() const { return !err; }

    /// Connects outside the tunnel: as far as TCP, or with a server name through the TLS handshake.
    static Task<PhaseProbe> run(QString address, std::optional<QString> sni, Seconds timeout);

    /// For the report of a connect over a relay that failed for `reason`: at which phase the path broke.
    static Task<QJsonObject> relayPhases(QString relay, std::optional<QString> sni, QString reason);
};
