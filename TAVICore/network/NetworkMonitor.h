#pragma once

#include "Platform/network/Network.h"

/// Whether the device has a network, and of which kind, for whoever shows it or waits for it.
class NetworkMonitor {
public:
    static NetworkMonitor &shared();
    NetworkMonitor();

    /// False until the first path is known: only then does a false isConnected mean anything.
    Published<bool> hasMeasuredPath;
    Published<bool> isConnected;
    Published<std::optional<NetworkInterface::Type>> connectionType;

private:
    Observation path_;
};

/// "Wi-Fi", "Cellular"…
QString displayName(NetworkInterface::Type type);
