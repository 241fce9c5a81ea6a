#include "TAVICore/tunnel/DeadNode.h"

#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/PhaseProbe.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"

static Task<bool> hasLivingNode(QString config)
{
    const auto node = TrustZuriruConfig::parse(config).value_or(TrustZuriruConfig()).endpoint;
    // No probe reaches a node over HTTP/3.
    if (node.upstreamProtocol == TrustZuriruConfig::UpstreamProtocol::http3)
        co_return true;
    for (const auto &address : node.addresses) {
        if ((co_await PhaseProbe::run(address, node.hostname, 3s)).ok())
            co_return true;
    }
    co_return false;
}

Task<bool> leadsToDeadNode(QString config, QString present)
{
    const auto host = configHost(config);
    co_return host &&host != configHost(present) && !co_await hasLivingNode(config) && co_await hasLivingNode(present);
}
