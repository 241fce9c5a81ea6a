#include "Platform/network/HostAndPort.h"

HostAndPort HostAndPort::parse(const QString &text)
{
    static const QRegularExpression form(R"(\A(?|\[([^\]]*)\]|([^:]*))(?::([^:]*))?\z)");
    const auto match = form.match(text);
    if (!match.hasMatch())
        return {text};
    static const QRegularExpression number(R"(\A\+?[0-9]+\z)");
    const quint16 port = number.match(match.captured(2)).hasMatch() ? match.captured(2).toUShort() : 0;
    return {match.captured(1), port > 0 ? std::optional(port) : std::nullopt};
}

QString HostAndPort::text() const
{
    const QString name = host.contains(':') ? '[' + host + ']' : host;
    return port ? name + ':' + QString::number(*port) : name;
}

QStringList HostAndPort::at(const QList<QHostAddress> &addresses) const
{
    QStringList texts;
    for (const auto &address : addresses)
        texts << HostAndPort{address.toString(), port}.text();
    return texts;
}
