#include "ZuriruExt/start/EngineDocument.h"

#include "Platform/json/Json.h"
#include "Platform/network/Address.h"
#include "Platform/network/HostAndPort.h"
#include "Platform/network/Network.h"
#include "Platform/tasks/Timing.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/RoutingLists.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/ZuriruFailRecord.h"
#include "ZuriruExt/provider/ProviderErrors.h"
#include "ZuriruExt/provider/TunnelLog.h"
#include "ZuriruExt/start/EndpointCapture.h"

namespace {

constexpr auto resolveTimeout = 10s;

/// JSON may hold these words in its values, and must not reach the engine unparsed for that.
bool isDocument(const QString &config)
{
    return !isConfigLink(config) && !config.trimmed().startsWith('{')
        && (config.contains("[endpoint]") || config.contains("loglevel"));
}

TrustZuriruConfig parse(const QString &config)
{
    std::optional<TrustZuriruConfig> parsed;
    if (isConfigLink(config)) {
        tunnelLog("Parsing URI config...");
        parsed = TrustZuriruConfig::parse(config);
    } else if (const auto json = tryDecode<QJsonObject>(config.toUtf8())) {
        tunnelLog("Parsing JSON config...");
        parsed = TrustZuriruConfig::parse(*json);
    }
    if (parsed)
        return *parsed;
    tunnelLog("ERROR: Could not parse TrustZuriru config");
    throw ProviderErrors::invalidConfiguration();
}

Task<QList<QHostAddress>> resolveEndpointHost(QString host)
{
    tunnelLog("Resolving hostname: %s", host);
    QString why;
    try {
        co_return co_await withTimeout(resolveTimeout, Network::shared().resolve(host));
    } catch (const ConnectionError &error) {
        why = QString::fromUtf8(error.text);
    } catch (const TimedOut &) {
        why = "timed out";
    }
    tunnelLog("ERROR: Could not resolve %s (%s) — refusing to start rather than handing the engine a name", host, why);
    ZuriruFailRecord::write("dns_unresolved", "dns", "could not resolve " + host);
    throw ProviderErrors::unresolved(host);
}

Task<QStringList> literalAddresses(QStringList addresses)
{
    const auto first = HostAndPort::parse(addresses.value(0));
    if (!parseAddress(first.host).isNull()) {
        tunnelLog("Endpoint is already an address — using as-is");
        co_return addresses;
    }
    const auto resolved = first.at(co_await resolveEndpointHost(first.host));
    tunnelLog("Resolved %s → %s", first.host, resolved);
    co_return resolved;
}

} // namespace

Task<QString> engineDocument(QString config, EndpointCapture *capture)
{
    if (isDocument(config)) {
        tunnelLog("Config is TOML format, passing directly to the engine");
        co_return config;
    }
    auto parsed = parse(config);
    parsed.endpoint.addresses = co_await literalAddresses(parsed.endpoint.addresses);
    if (const auto routes = serviceChannelRoutes(config); !routes.isEmpty()) {
        tunnelLog("CONFIG_LOST routing: service channel restricted to API %s", routes);
        restrictServiceChannel(routes, parsed);
        tunnelLog("Restricted routes: %s; DNS upstreams: %s", routes, parsed.dnsUpstreams);
    } else {
        parsed.dnsFilterRulesToml = DNSProtectionZuriruRules::tomlLines(DNSProtectionZuriruRules::load());
    }
    if (parsed.exclusions.isEmpty())
        parsed.exclusions = RoutingLists::directAccessDomains();
    tunnelLog("Bypass: applying %d exclusion(s)", parsed.exclusions.size());
    parsed.logLevel = capture->arm(parsed.logLevel);
    co_return parsed.tomlString();
}
