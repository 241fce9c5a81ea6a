/*
 * Describes the current network for reports to the service and looks for tunnels of other VPNs.
 * The kind comes from the current path, and an observer remembers the last one that was neither
 * "none" nor "other". The checks for other VPNs share one filter over the list of interfaces,
 * which leaves out our own device.
 */
#include "TAVIONE/network/NetworkInfo.h"

#include "Platform/world/World.h"

namespace {

bool isReal(const QString &kind)
{
    return kind != "none" && kind != "other";
}

/// False for an address of our own tunnel, and for one that only stands in for a real address.
bool tellsOfAnotherVPN(const QHostAddress &address)
{
    static const QHostAddress ours[] = {QHostAddress("10.0.0.2"), QHostAddress("172.19.0.1")};
    // Only IPv4 counts, so a tunnel with nothing but IPv6 addresses isn't taken for another VPN.
    return address.protocol() == QAbstractSocket::IPv4Protocol && std::ranges::count(ours, address) == 0
        && !address.isInSubnet(QHostAddress("192.0.0.0"), 24) && !address.isLinkLocal();
}

QList<NetworkInterface> otherVPNInterfaces()
{
    auto interfaces = Network::shared().interfaces();
    interfaces.removeIf([](const NetworkInterface &interface) {
        // One telling address is enough to keep an active tunnel in the list.
        return !interface.isTunnel || !interface.isActive || interface.name == NetworkInfo::shared().ownDevice
            || std::ranges::none_of(interface.addresses, tellsOfAnotherVPN);
    });
    return interfaces;
}

} // namespace

NetworkInfo &NetworkInfo::shared()
{
    return World::shared<NetworkInfo>();
}

NetworkInfo::NetworkInfo()
{
    path_ = Network::shared().path.observe([this](const NetworkPath &path) {
        if (isReal(kind(path)))
            lastReal_ = kind(path);
    });
}

QString NetworkInfo::kind(const NetworkPath &path)
{
    if (!path.isSatisfied())
        return "none";
    // The first interface of the path alone decides the kind.
    switch (path.interfaces.value(0).type) {
    case NetworkInterface::Type::WiFi:
        return "wifi";
    case NetworkInterface::Type::Cellular:
        return "cellular";
    case NetworkInterface::Type::Wired:
        return "wired";
    default:
        return "other";
    }
}

QString NetworkInfo::kind()
{
    return kind(Network::shared().path);
}

QString NetworkInfo::lastingKind() const
{
    const auto now = kind();
    // When the path changes from "wifi" to "other", this still says "wifi". Before any real kind
    // has been seen, it gives the current one.
    return isReal(now) ? now : lastReal_.value_or(now);
}

QJsonObject NetworkInfo::facts()
{
    // The desktop has no mode that saves data beyond calling a network metered.
    return {{"net", kind()}, {"expensive", Network::shared().path->isExpensive}, {"constrained", false}};
}

QJsonObject NetworkInfo::connectFacts()
{
    auto all = facts();
    // A list that could be read has at least the loopback.
    if (Network::shared().interfaces().isEmpty())
        all["other_vpn"] = "unknown";
    else
        all["other_vpn"] = otherVPNInterfaces().isEmpty() ? "false" : "true";
    return all;
}

QSet<QString> NetworkInfo::otherVPNInterfaceNames()
{
    QSet<QString> names;
    for (const auto &interface : otherVPNInterfaces())
        names << interface.name;
    return names;
}

// Being active isn't enough: the interface must be missing from `known` and hold one of the
// network's current source addresses. Passing the names from otherVPNInterfaceNames() leaves out
// the VPNs that were there at that time.
bool NetworkInfo::isOtherVPNInTheWay(const QSet<QString> &known)
{
    const auto &sources = Network::shared().sources.get();
    return std::ranges::any_of(otherVPNInterfaces(), [&](const NetworkInterface &interface) {
        return !known.contains(interface.name)
            && std::ranges::find_first_of(interface.addresses, sources) != interface.addresses.end();
    });
}
