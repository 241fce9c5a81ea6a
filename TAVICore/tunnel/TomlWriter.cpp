#include "Platform/values/EnumTexts.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

namespace {

QString toml(const QString &text)
{
    static const QString special = "\b\t\n\f\r\"\\";
    static const QString escapes = "btnfr\"\\";
    QString quoted = "\"";
    for (const QChar letter : text) {
        if (const auto index = special.indexOf(letter); index >= 0)
            quoted.append('\\').append(escapes[index]);
        else if (letter.unicode() < 0x20 || letter.unicode() == 0x7f)
            quoted += QString::asprintf("\\u%04X", letter.unicode());
        else
            quoted += letter;
    }
    return quoted + '"';
}

QString toml(const QStringList &texts)
{
    QStringList quoted;
    for (const auto &text : texts)
        quoted << toml(text);
    return '[' + quoted.join(", ") + ']';
}

QString toml(bool flag)
{
    return flag ? "true" : "false";
}

QString toml(int number)
{
    return QString::number(number);
}

QString toml(EnumWithTexts auto value)
{
    return toml(textOf(value));
}

QStringList generalLines(const TrustZuriruConfig &config)
{
    const auto &fallback = config.dnsFallbackUpstreams;
    return {
        "# Logging level [info, debug, trace]",
        "loglevel = " + toml(config.logLevel),
        "",
        "# VPN mode: general (all except exclusions) or selective (only exclusions)",
        "vpn_mode = " + toml(config.vpnMode),
        "",
        "# When disabled, all connection requests are routed directly to target hosts",
        "# in case connection to VPN endpoint is lost.",
        "killswitch_enabled = " + toml(config.killSwitchEnabled),
        "",
        "# When enabled, a post-quantum group may be used for key exchange",
        "post_quantum_group_enabled = " + toml(config.postQuantumGroupEnabled),
        "",
        "# Domains and addresses which should be routed in a special manner.",
        "exclusions = " + toml(config.exclusions),
        "",
        "# Tell excluded hosts by their TLS server name, also where their DNS answer was not seen.",
        "exclusions_tcp_early_ack_enabled = " + toml(!config.exclusions.isEmpty()),
        "",
        "# DNS upstreams.",
        "dns_upstreams = " + toml(config.dnsUpstreams),
        // Ends in the empty line before the first table.
        fallback.isEmpty() ? "" : "dns_fallback_upstreams = " + toml(fallback) + '\n' + config.dnsFilterRulesToml,
    };
}

QStringList endpointLines(const TrustZuriruConfig::EndpointConfig &endpoint)
{
    const auto &fallback = endpoint.upstreamFallbackProtocol;
    return {
        "[endpoint]",
        "# Required; shown as the server of the VPN",
        "name = " + toml(BrandConfig::current().vpnServerLabel()),
        "# Endpoint host name, used for TLS session establishment",
        "hostname = " + toml(endpoint.hostname),
        "# Endpoint addresses (MUST be resolved IPs with port!)",
        "addresses = " + toml(endpoint.addresses),
        "# Whether IPv6 traffic can be routed through the endpoint",
        "has_ipv6 = " + toml(endpoint.hasIpv6),
        "# The period of health checks, and the deadline for confirming the channel",
        "health_check_timeout_ms = " + toml(int(ClientPolicy::value("zuriruHealthCheckTimeoutMs"))),
        "timeout_ms = " + toml(int(ClientPolicy::value("zuriruUpstreamTimeoutMs"))),
        "# Username for authorization",
        "username = " + toml(endpoint.username),
        "# Password for authorization",
        "password = " + toml(endpoint.password),
        "# TLS client random prefix (hex string)",
        "client_random = " + toml(endpoint.clientRandom),
        "# Skip the endpoint certificate verification?",
        "skip_verification = " + toml(endpoint.skipVerification),
        "# Endpoint certificate in PEM format",
        "certificate = " + toml(endpoint.certificate),
        "# Protocol to be used [http2, http3]",
        "upstream_protocol = " + toml(endpoint.upstreamProtocol),
        "# Fallback protocol [<none>, http2, http3]",
        "upstream_fallback_protocol = " + toml(fallback ? textOf(*fallback) : QString()),
        "# Anti-DPI measures",
        "anti_dpi = " + toml(endpoint.antiDpi),
        "",
    };
}

QStringList listenerLines(const TrustZuriruConfig::TunConfig &tun)
{
    return {
        "[listener]",
        "",
        "[listener.tun]",
        "# Routes in CIDR notation to set to the virtual interface",
        "included_routes = " + toml(tun.includedRoutes),
        "# Routes in CIDR notation to exclude from routing",
        "excluded_routes = " + toml(tun.excludedRoutes),
        "# MTU size on the interface",
        "mtu_size = " + toml(tun.mtuSize),
    };
}

} // namespace

QString TrustZuriruConfig::tomlString() const
{
    return (generalLines(*this) + endpointLines(endpoint) + listenerLines(tun)).join('\n');
}
