#include "Platform/network/SystemNetwork.h"

#include "Platform/files/Files.h"
#include "Platform/log/Logger.h"
#include "Platform/network/Address.h"
#include "Platform/tasks/Background.h"

#include <QNetworkInterface>
#include <QUdpSocket>

#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <net/route.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

QByteArray read(const QString &path)
{
    return Files::read(path).value_or(QByteArray());
}

NetworkInterface::Type typeOf(const QNetworkInterface &known)
{
    using Type = NetworkInterface::Type;
    if (read("/sys/class/net/" + known.name() + "/uevent").contains("DEVTYPE=wwan"))
        return Type::Cellular;
    switch (known.type()) {
    case QNetworkInterface::Loopback:
        return Type::Loopback;
    case QNetworkInterface::Wifi:
        return Type::WiFi;
    case QNetworkInterface::Ethernet:
        return Type::Wired;
    default:
        return Type::Other;
    }
}

quint64 countOf(const QString &interface, const char *bytes)
{
    return read("/sys/class/net/" + interface + "/statistics/" + bytes).trimmed().toULongLong();
}

bool isUsable(const QByteArray &routeFlags)
{
    const auto flags = routeFlags.toUInt(nullptr, 16);
    return flags & RTF_UP && !(flags & RTF_REJECT);
}

struct DefaultRoute {
    QString interface;
    uint metric;
    bool isIPv6;
};

/// Columns: interface, destination, gateway, flags, references, uses, metric, mask…
void readIPv4Routes(QList<DefaultRoute> &routes)
{
    for (const auto &line : read("/proc/net/route").split('\n')) {
        const auto columns = line.simplified().split(' ');
        if (columns.size() >= 8 && columns[1] == "00000000" && columns[7] == "00000000" && isUsable(columns[3]))
            routes << DefaultRoute{columns[0], columns[6].toUInt(), false};
    }
}

/// Columns: destination, its length, source, its length, next hop, metric, references, uses, flags, interface.
void readIPv6Routes(QList<DefaultRoute> &routes)
{
    for (const auto &line : read("/proc/net/ipv6_route").split('\n')) {
        const auto columns = line.simplified().split(' ');
        if (columns.size() >= 10 && columns[0] == QByteArray(32, '0') && columns[1] == "00" && isUsable(columns[8]))
            routes << DefaultRoute{columns[9], columns[5].toUInt(nullptr, 16), true};
    }
}

/// Connecting a datagram socket sends nothing, but settles where it would send from.
QHostAddress sourceTowards(const QHostAddress &target)
{
    QUdpSocket socket;
    socket.connectToHost(target, 443);
    return socket.waitForConnected(0) ? socket.localAddress() : QHostAddress();
}

/// A lookup may wait for silent servers.
QThreadPool *lookupWorkers()
{
    static QThreadPool workers;
    return &workers;
}

} // namespace

SystemNetwork::SystemNetwork()
    : changes_(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE)),
      notifier_(changes_, QSocketNotifier::Read),
      metered_([this](bool isMetered) {
          isMetered_ = isMetered;
          update();
      })
{
    lookupWorkers()->setMaxThreadCount(20);
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV6_IFADDR | RTMGRP_IPV4_ROUTE | RTMGRP_IPV6_ROUTE
        | RTMGRP_IPV4_RULE;
    bind(changes_, reinterpret_cast<sockaddr *>(&address), sizeof address);
    QObject::connect(&notifier_, &QSocketNotifier::activated, &notifier_, [this] {
        std::array<char, 8192> unread;
        while (recv(changes_, unread.data(), unread.size(), 0) > 0) {}
        update();
    });
    update();
}

SystemNetwork::~SystemNetwork()
{
    notifier_.setEnabled(false);
    close(changes_);
}

QList<NetworkInterface> SystemNetwork::interfaces() const
{
    QList<NetworkInterface> all;
    for (const auto &known : QNetworkInterface::allInterfaces()) {
        NetworkInterface interface;
        interface.name = known.name();
        interface.type = typeOf(known);
        interface.isTunnel =
            known.type() == QNetworkInterface::Virtual && interface.type != NetworkInterface::Type::Cellular;
        interface.isActive = known.flags() & QNetworkInterface::IsUp && known.flags() & QNetworkInterface::IsRunning;
        for (const auto &entry : known.addressEntries())
            interface.addresses << entry.ip();
        interface.receivedBytes = countOf(interface.name, "rx_bytes");
        interface.sentBytes = countOf(interface.name, "tx_bytes");
        all << interface;
    }
    return all;
}

Task<QList<QHostAddress>> SystemNetwork::resolve(QString host)
{
    // These names are this machine's (RFC 6761), but the C library would ask the DNS for them.
    if (host.endsWith(".localhost", Qt::CaseInsensitive))
        host = "localhost";
    const auto literal = parseAddress(host);
    if (qEnvironmentVariableIsSet(loopbackOnly) && !literal.isLoopback() && host != "localhost")
        throw ConnectionError(ConnectionError::Kind::DNS, QHostInfo::HostNotFound, "beyond this machine");
    // For an address, QHostInfo would ask the DNS for its name first, which may take ten seconds where that is silent.
    if (!literal.isNull())
        co_return {literal};
    const auto answer = co_await lookUp(host);
    if (answer.addresses().isEmpty())
        throw ConnectionError(ConnectionError::Kind::DNS, answer.error(), answer.errorString().toUtf8());
    co_return answer.addresses();
}

Task<QHostInfo> SystemNetwork::lookUp(QString host)
{
    constexpr auto lifetime = 60s;
    const auto now = Clock::shared().sinceBoot();
    auto &known = lookups_[host];
    if (!known.task.state() || now - known.begunAt >= lifetime)
        known = {tasks_.start(runInBackground([host] { return QHostInfo::fromName(host); }, lookupWorkers())), now};
    const auto lookup = known.task;
    const auto answer = co_await lookup;
    if (answer.error() != QHostInfo::NoError)
        lookups_.remove(host);
    co_return answer;
}

void SystemNetwork::update()
{
    QList<DefaultRoute> routes;
    readIPv4Routes(routes);
    readIPv6Routes(routes);
    std::ranges::sort(routes, {}, [](const auto &route) { return std::pair(route.metric, route.isIPv6); });

    NetworkPath now;
    QStringList tunnels;
    const auto known = interfaces();
    for (const auto &route : routes) {
        const auto found = std::ranges::find(known, route.interface, &NetworkInterface::name);
        if (found == known.end() || !found->isActive)
            continue;
        if (found->isTunnel) {
            tunnels << found->name;
            continue;
        }
        now.supportsIPv6 |= route.isIPv6;
        const NetworkPath::Interface interface{found->name, found->type};
        if (!now.interfaces.contains(interface))
            now.interfaces << interface;
    }
    if (!now.interfaces.isEmpty()) {
        now.status = NetworkPath::Status::Satisfied;
        now.isExpensive = isMetered_ || now.interfaces.first().type == NetworkInterface::Type::Cellular;
    }
    if (path.get() != now) {
        path = now;
        if (!now.isSatisfied() && !tunnels.isEmpty())
            Logger("Network").error("The network counts as lost: the main table's default route leads into the tunnel "
                                    "\"%s\", and to no other device",
                                    tunnels.first());
    }
    const QList from{sourceTowards(QHostAddress("1.1.1.1")), sourceTowards(QHostAddress("2606:4700:4700::1111"))};
    if (sources.get() != from) {
        sources = from;
        lookups_.clear();
    }
}
