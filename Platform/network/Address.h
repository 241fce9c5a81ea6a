#pragma once

#include <QHostAddress>

/// Literal addresses in their plain form alone ("127.1" and "0x7f000001" are none); null for any other text.
QHostAddress parseIPv4(const QString &text);
QHostAddress parseIPv6(const QString &text);
QHostAddress parseAddress(const QString &text);
