#include "Platform/network/Address.h"

#include <arpa/inet.h>

namespace {

/// QHostAddress itself accepts every form that the system's old parser knows.
bool parse(int family, const QString &text, void *address)
{
    const auto bytes = text.toUtf8();
    return !bytes.contains('\0') && inet_pton(family, bytes.constData(), address) == 1;
}

bool isInAny(const QHostAddress &address, std::span<const char *const> blocks)
{
    return std::ranges::any_of(blocks, [&](const char *block) {
        return address.isInSubnet(QHostAddress::parseSubnet(QString::fromLatin1(block)));
    });
}

} // namespace

QHostAddress parseIPv4(const QString &text)
{
    in_addr address{};
    return parse(AF_INET, text, &address) ? QHostAddress(ntohl(address.s_addr)) : QHostAddress();
}

QHostAddress parseIPv6(const QString &text)
{
    in6_addr address{};
    return parse(AF_INET6, text, &address) ? QHostAddress(address.s6_addr) : QHostAddress();
}

QHostAddress parseAddress(const QString &text)
{
    const auto address = parseIPv4(text);
    return address.isNull() ? parseIPv6(text) : address;
}

std::optional<SocketAddress> parseSocketAddress(const QString &text)
{
    static const QRegularExpression form(R"(\A(?:\[([^\]]+)\]|([^:]+)):([1-9][0-9]{0,4})\z)");
    const auto match = form.match(text);
    const auto host = match.hasCaptured(1) ? parseIPv6(match.captured(1)) : parseIPv4(match.captured(2));
    const int port = match.captured(3).toInt();
    if (host.isNull() || port > 65535)
        return std::nullopt;
    return SocketAddress{host, quint16(port)};
}

bool isPublicAddress(const QString &text)
{
    static constexpr const char *reservedIPv4[] = {
        "0.0.0.0/8",       "10.0.0.0/8",     "100.64.0.0/10", "127.0.0.0/8",    "169.254.0.0/16",
        "172.16.0.0/12",   "192.0.0.0/24",   "192.0.2.0/24",  "192.168.0.0/16", "198.18.0.0/15",
        "198.51.100.0/24", "203.0.113.0/24", "224.0.0.0/3"};
    static constexpr const char *carryingIPv4[] = {"::ffff:0:0/96", "::/96", "64:ff9b::/96"};
    static constexpr const char *reservedIPv6[] = {"2002::/16", "2001::/32", "2001:db8::/32"};

    auto address = parseAddress(text);
    if (address.protocol() == QAbstractSocket::IPv6Protocol) {
        if (!isInAny(address, carryingIPv4))
            return address.isInSubnet(QHostAddress("2000::"), 3) && !isInAny(address, reservedIPv6);
        address = QHostAddress(qFromBigEndian<quint32>(address.toIPv6Address().c + 12));
    }
    return !address.isNull() && !isInAny(address, reservedIPv4);
}
