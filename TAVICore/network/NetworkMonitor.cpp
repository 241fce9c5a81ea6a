/*
 * Passes each network path that the platform reports on to published values. The observation
 * begins in the constructor and is held as a member, so it lasts as long as the monitor.
 */
#include "TAVICore/network/NetworkMonitor.h"

#include "Platform/world/World.h"

NetworkMonitor &NetworkMonitor::shared()
{
    return World::shared<NetworkMonitor>();
}

NetworkMonitor::NetworkMonitor()
{
    path_ = Network::shared().path.observe([this](const NetworkPath &path) {
        connectionType = path.interfaces.isEmpty() ? std::nullopt : std::optional(path.interfaces.first().type);
        isConnected = path.isSatisfied();
        // Set last, so that whoever waits for it finds the other two values already up to date.
        hasMeasuredPath = true;
    });
}

QString displayName(NetworkInterface::Type type)
{
    switch (type) {
    case NetworkInterface::Type::WiFi:
        return "Wi-Fi";
    case NetworkInterface::Type::Cellular:
        return "Cellular";
    case NetworkInterface::Type::Wired:
        return "Ethernet";
    case NetworkInterface::Type::Loopback:
        return "Loopback";
    case NetworkInterface::Type::Other:
        return "Other";
    }
}
