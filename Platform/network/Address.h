#pragma once

#include <QHostAddress>

/// Literal addresses in their plain form alone ("127.1" and "0x7f000001" are none); null for any other text.
QHostAddress parseIPv4(const QString &text);
QHostAddress parseIPv6(const QString &text);
QHostAddress parseAddress(const QString &text);

/// Whether a text is a literal address that hosts of the public internet can have: neither private nor
/// reserved, nor an IPv6 form of such a one.
bool isPublicAddress(const QString &text);
