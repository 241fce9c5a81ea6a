#pragma once

#include <QHostAddress>

/// A name or a literal address and its port, as configurations write them: "node.example:443",
/// "[2001:db8::1]:443".
struct HostAndPort {
    /// Never in brackets.
    QString host;
    std::optional<quint16> port;

    /// Takes a host alone too, and an IPv6 address without brackets. What is no number from 1 to 65535 is no port.
    static HostAndPort parse(const QString &text);
    QString text() const;
    /// The same port at each of the host's addresses.
    QStringList at(const QList<QHostAddress> &addresses) const;

    bool operator==(const HostAndPort &) const = default;
};
