#include "Platform/network/Address.h"

#include <arpa/inet.h>

namespace {

/// QHostAddress itself accepts every form that the system's old parser knows.
bool parse(int family, const QString &text, void *address)
{
    const auto bytes = text.toUtf8();
    return !bytes.contains('\0') && inet_pton(family, bytes.constData(), address) == 1;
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
