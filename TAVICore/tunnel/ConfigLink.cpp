#include "TAVICore/tunnel/ConfigLink.h"

#include "Platform/network/Address.h"
#include "Platform/network/HostAndPort.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntriesBlock.h"

namespace {

/// QUrl would change the host's letter case and rewrite the escapes.
QRegularExpressionMatch partsOf(const QString &text)
{
    static const QRegularExpression form(
        R"(\A(?<scheme>(?:trusttunnel|tt)://)(?:(?<user>[^:/?#]*)(?::(?<password>[^/?#]*))?@)?)"
        R"((?<place>(?:\[(?<ipv6>[0-9A-Fa-f:.]*+)\]|[\p{L}\p{M}\p{N}._~-]*+)(?::(?<port>[0-9]*+))?))"
        R"((?:/[^?#]*+)?(?:\?(?<query>[^#]*+))?(?:#(?<label>.*+))?\z)",
        QRegularExpression::DotMatchesEverythingOption);
    return form.match(text);
}

QString encoded(const QString &text, const QByteArray &except = {})
{
    return QString::fromLatin1(QUrl::toPercentEncoding(text, except));
}

QString userInfo(const QString &user, const QString &password)
{
    return user.isEmpty() && password.isEmpty() ? QString() : encoded(user) + ':' + encoded(password) + '@';
}

} // namespace

std::optional<ConfigLink> ConfigLink::parse(const QString &text)
{
    const auto parts = partsOf(text);
    const auto [host, port] = HostAndPort::parse(parts.captured("place"));
    if (!parts.hasMatch() || (parts.hasCaptured(u"ipv6") && parseIPv6(host).isNull())
        || (!port && !parts.captured("port").isEmpty()))
        return std::nullopt;

    ConfigLink link{.user = percentDecoded(parts.captured("user")),
                    .password = percentDecoded(parts.captured("password")),
                    .host = host,
                    .port = port,
                    .label = percentDecoded(parts.captured("label"))};
    for (const auto &item : parts.captured("query").split('&', Qt::SkipEmptyParts)) {
        const auto name = item.left(item.indexOf('='));
        link.query.emplaceBack(percentDecoded(name), percentDecoded(item.mid(name.size() + 1)));
    }
    return link;
}

QString ConfigLink::text() const
{
    QStringList items;
    for (const auto &[name, value] : query)
        items << encoded(name) + '=' + encoded(value, ":,/");
    return "trusttunnel://" + userInfo(user, password) + HostAndPort{host, port}.text()
        + (items.isEmpty() ? "" : '?' + items.join('&')) + (label.isEmpty() ? "" : '#' + encoded(label));
}

std::optional<QString> ConfigLink::value(const QString &name) const
{
    const auto item = std::ranges::find(query, name, &Item::first);
    return item == query.end() ? std::nullopt : std::optional(item->second);
}

QString ConfigLink::withCredentials(const QString &text, const QString &user, const QString &password)
{
    const auto parts = partsOf(text);
    if (!parts.hasMatch())
        return text;
    return parts.captured("scheme") + userInfo(user, password) + text.sliced(parts.capturedStart("place"));
}

std::optional<QString> entryLink(const VPNEntry &entry, const QString &addresses, bool h3,
                                 const VPNEntriesCredentials &credentials, const ConfigLink::Item &version)
{
    const ConfigLink link{.user = credentials.username,
                          .password = credentials.password,
                          .host = entry.name,
                          .port = quint16(entry.port),
                          .query = {{"protocol", h3 ? "http3" : "http2"},
                                    {"has_ipv6", entry.hasIpv6 ? "true" : "false"},
                                    {"anti_dpi", "true"},
                                    {"skip_verify", "false"},
                                    {"addrs", addresses},
                                    {"entry", QString::number(entry.id)},
                                    version}};
    // A name that is no host would change what the link says.
    const QString text = link.text();
    return !entry.name.isEmpty() && ConfigLink::parse(text) == link ? std::optional(text) : std::nullopt;
}

bool isConfigLink(const QString &config)
{
    return config.startsWith("trusttunnel://") || config.startsWith("tt://");
}

bool isPersonalConfig(const QString &config)
{
    return isConfigLink(config) && !isServiceAccountConfig(config);
}

std::optional<QString> firstConfigLine(const QString &list)
{
    static const QRegularExpression lineBreak(R"(\v)");
    for (const auto &line : list.split(lineBreak)) {
        if (isPersonalConfig(line.trimmed()))
            return line.trimmed();
    }
    return std::nullopt;
}

std::optional<QString> configHost(const QString &config)
{
    if (const auto link = ConfigLink::parse(config); link && !link->host.isEmpty())
        return link->host;
    static const QRegularExpression line(R"re(hostname\s*+=\s*+"([^"]++)")re");
    const auto match = line.match(config);
    return match.hasMatch() ? std::optional(match.captured(1)) : std::nullopt;
}

QString configHash(const QString &config)
{
    const auto node = configHost(config).value_or(config).toLower().toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(node, QCryptographicHash::Sha256).toHex());
}

QString percentDecoded(const QString &text)
{
    static const QRegularExpression broken("%(?![0-9A-Fa-f]{2})");
    if (!text.contains('%') || text.contains(broken))
        return text;
    QStringDecoder utf8(QStringDecoder::Utf8,
                        QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
    const QString decoded = utf8(QByteArray::fromPercentEncoding(text.toUtf8()));
    return utf8.hasError() ? text : decoded;
}
