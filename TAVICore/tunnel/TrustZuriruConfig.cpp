#include "TAVICore/tunnel/TrustZuriruConfig.h"

#include "Platform/network/Address.h"
#include "Platform/network/HostAndPort.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/ConfigLink.h"

namespace {

using UpstreamProtocol = TrustZuriruConfig::UpstreamProtocol;

TrustZuriruConfig withDefaults()
{
    return {.logLevel = TrustZuriruConfig::policyLogLevel(),
            .dnsUpstreams = {"tls://dns10.quad9.net", "tls://one.one.one.one", "tls://dns.google"}};
}

UpstreamProtocol protocolNamed(const QString &name)
{
    return name == "http3" ? UpstreamProtocol::http3 : UpstreamProtocol::http2;
}

} // namespace

const QStringList &textsOf(TrustZuriruConfig::LogLevel)
{
    static const QStringList texts{"error", "warn", "info", "debug", "trace"};
    return texts;
}

const QStringList &textsOf(TrustZuriruConfig::VpnMode)
{
    static const QStringList texts{"general", "selective"};
    return texts;
}

const QStringList &textsOf(UpstreamProtocol)
{
    static const QStringList texts{"http2", "http3"};
    return texts;
}

std::optional<TrustZuriruConfig> TrustZuriruConfig::parse(const QString &uri)
{
    const auto link = ConfigLink::parse(uri);
    if (!link)
        return std::nullopt;
    // The last of several items of one name counts.
    QHash<QString, QString> query;
    for (const auto &[name, value] : link->query)
        query.insert(name, value);

    auto addresses = query.value("addrs").split(',');
    addresses.removeIf([](const QString &address) { return !parseSocketAddress(address); });
    if (addresses.isEmpty())
        addresses << HostAndPort{link->host, link->port.value_or(defaultPort)}.text();

    auto config = withDefaults();
    config.endpoint = {
        .hostname = query.value("sni", query.value("hostname", link->host)),
        .addresses = addresses,
        .hasIpv6 = query.value("has_ipv6") == "true",
        .username = link->user,
        .password = link->password,
        .skipVerification = query.value("skip_verify") == "true" || query.value("skip_verification") == "true",
        .upstreamProtocol = protocolNamed(query.value("protocol")),
        .antiDpi = query.value("anti_dpi", "true") == "true",
    };

    const auto stored = query.contains("entry") ? storedEntryDNS() : std::nullopt;
    if (const auto own = parseDNSList(query.value("dns")); !own.isEmpty())
        config.dnsUpstreams = own;
    else if (stored)
        config.dnsUpstreams = stored->dns;
    config.dnsFallbackUpstreams = parseDNSList(query.value("dns_fallback"));
    if (config.dnsFallbackUpstreams.isEmpty() && stored && !query.contains("dns"))
        config.dnsFallbackUpstreams = stored->fallback;
    return config;
}

std::optional<TrustZuriruConfig> TrustZuriruConfig::parse(const QJsonObject &json)
{
    const auto hostname = json["hostname"].isString() ? json["hostname"] : json["sni"];
    const auto address = json["address"].isString() ? json["address"] : json["host"];
    const auto port = json["port"].toInteger(defaultPort);
    if (!hostname.isString() || !address.isString() || port < 1 || port > 65535)
        return std::nullopt;

    auto config = withDefaults();
    config.endpoint = {
        .hostname = hostname.toString(),
        .addresses = {HostAndPort{HostAndPort::parse(address.toString()).host, quint16(port)}.text()},
        .username = json["username"].toString(),
        .password = json["password"].toString(),
        .skipVerification = json["skip_verification"].toBool(json["skip_verify"].toBool()),
        .upstreamProtocol = protocolNamed(json["protocol"].toString()),
        .antiDpi = json["anti_dpi"].toBool(true),
    };
    return config;
}

TrustZuriruConfig::LogLevel TrustZuriruConfig::policyLogLevel()
{
    return LogLevel(int(ClientPolicy::value("zuriruLogLevel")));
}

bool TrustZuriruConfig::isUsableDNSUpstream(const QString &upstream)
{
    const auto isForbidden = [](QChar letter) { return letter.isSpace() || letter == '"' || letter == '\\'; };
    if (upstream.size() > 256 || std::ranges::any_of(upstream, isForbidden))
        return false;
    static const QRegularExpression scheme(R"(\A(tls|https|quic|tcp|udp|sdns|h3)://)");
    if (upstream.toLower().contains(scheme))
        return upstream.size() > 8;
    return !parseAddress(HostAndPort::parse(upstream).host).isNull();
}

QStringList TrustZuriruConfig::parseDNSList(const QString &list)
{
    QStringList upstreams;
    for (const auto &piece : percentDecoded(list).split(',')) {
        if (upstreams.size() < 4 && isUsableDNSUpstream(piece.trimmed()))
            upstreams << piece.trimmed();
    }
    return upstreams;
}
