#pragma once

#include <QHostAddress>

/// Literal addresses in their plain form alone ("127.1" and "0x7f000001" are none); null for any other text.
QHostAddress parseIPv4(const QString &text);
QHostAddress parseIPv6(const QString &text);
QHostAddress parseAddress(const QString &text);

struct SocketAddress {
    QHostAddress host;
    quint16 port = 0;
};
/// A literal address with its port: "192.0.2.1:443", "[2001:db8::1]:443".
std::optional<SocketAddress> parseSocketAddress(const QString &text);

/// Whether a text is a literal address that hosts of the public internet can have: neither private nor
/// reserved, nor an IPv6 form of such a one.
bool isPublicAddress(const QString &text);
