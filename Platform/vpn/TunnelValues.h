#pragma once

// What programs, the VPN service and the extension tell each other of a tunnel. The numbers stand in logs and
// stored records.

class JsonFields;

enum class TunnelStatus { invalid, disconnected, connecting, connected, reasserting, disconnecting };

/// "connecting", … (see EnumTexts.h).
const QStringList &textsOf(TunnelStatus);

/// Up, or on its way up.
constexpr bool isActive(TunnelStatus status)
{
    return status == TunnelStatus::connecting || status == TunnelStatus::connected
        || status == TunnelStatus::reasserting;
}

enum class StopReason {
    none = 0,
    userInitiated = 1,
    /// The provider itself cancelled the tunnel.
    providerFailed = 2,
    noNetworkAvailable = 3,
    unrecoverableNetworkChange = 4,
    providerDisabled = 5,
    idleTimeout = 8,
    configurationDisabled = 9,
    configurationRemoved = 10,
    superceded = 11,
    userLogout = 12,
    userSwitch = 13,
    connectionFailed = 14,
    sleep = 15,
    appUpdate = 16,
};

/// What a program hands to a start. A start on demand has none, which is not the same as an empty map.
using TunnelOptions = std::optional<QMap<QString, QString>>;

/// Bytes since the tunnel's start, as its engine counts them.
struct TunnelTraffic {
    quint64 receivedBytes = 0;
    quint64 sentBytes = 0;

    bool operator==(const TunnelTraffic &) const = default;
    void fields(JsonFields &json);
};
