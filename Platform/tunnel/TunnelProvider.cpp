/*
 * Answers a provider's questions about device and traffic from the engine shared by the process.
 */
#include "Platform/tunnel/TunnelProvider.h"

#include "Platform/tunnel/TunnelEngine.h"

QString TunnelProvider::deviceName() const
{
    return TunnelEngine::shared().deviceName();
}

TunnelTraffic TunnelProvider::traffic() const
{
    return TunnelEngine::shared().traffic();
}
