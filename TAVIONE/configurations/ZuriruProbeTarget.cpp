#include "TAVIONE/configurations/ZuriruProbeTarget.h"

#include "Platform/network/HostAndPort.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/entries/EntryChooser.h"

static std::optional<ZuriruProbeTarget> serviceEntry(quint16 defaultPort)
{
    const auto own = SubscriptionStore::shared().getProtectedSubscription();
    for (const auto &link : own ? own->configStrings : QStringList()) {
        const auto config = isConfigLink(link.toLower()) ? TrustZuriruConfig::parse(link) : std::nullopt;
        const auto node = HostAndPort::parse(config ? config->endpoint.addresses.value(0) : QString());
        if (!node.host.isEmpty())
            return ZuriruProbeTarget{node.host, node.port.value_or(defaultPort), "profile"};
    }
    return std::nullopt;
}

ZuriruProbeTarget ZuriruProbeTarget::resolve(const QString &fallbackHost, quint16 defaultPort)
{
    const auto entry = serviceEntry(defaultPort);
    const auto &node = VPNManager::shared().entries().node;
    auto host = node.lastAppliedZuriruHost().value_or("");
    if (host.isEmpty())
        host = AppliedNode::host();
    if (host.isEmpty())
        return entry.value_or(ZuriruProbeTarget{fallbackHost, defaultPort, "bundled"});
    const int port = node.lastAppliedZuriruPort().value_or(entry && entry->host == host ? entry->port : defaultPort);
    return {host, quint16(std::clamp(port, 0, 65535)), "applied"};
}
