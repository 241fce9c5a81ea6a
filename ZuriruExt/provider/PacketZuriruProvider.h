#pragma once

#include "Platform/tunnel/TunnelProvider.h"
#include "TAVICore/protection/DNSFilterEventSink.h"
#include "ZuriruExt/provider/RunningTunnel.h"
#include "ZuriruExt/start/ZuriruProfileOverride.h"

/// What the extension does when the VPN service starts and stops a tunnel, or a program sends it a message. A start
/// chooses its configuration (StartConfiguration), has the engine raise it (EngineHandOff), and leaves the tunnel to
/// its watchers (RunningTunnel).
class PacketZuriruProvider : public TunnelProvider {
public:
    explicit PacketZuriruProvider(TunnelHost &host);

    Task<> start(TunnelOptions options) override;
    Task<> stop(StopReason reason) override;
    void sleep() override;
    void wake() override;
    Task<std::optional<QByteArray>> handleMessage(QByteArray message) override;

private:
    Task<> raise(TunnelOptions options);
    void setZuriruNetworkSettings(std::optional<NetworkSettings> settings);

    TunnelHost &host_;
    DNSFilterEventSink dnsFilterSink_;
    ZuriruProfileOverride profileOverride_;
    bool isSleeping_ = false;
    /// The latest start was the service channel's.
    bool isServiceChannel_ = false;
    std::optional<RunningTunnel> running_;
    Timer sweepTimer_;
    Observation engineLog_;
    Observation dnsEvents_;
    Observation networkSettings_;
    Observation givingUp_;
};
