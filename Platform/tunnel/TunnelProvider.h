#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/tunnel/NetworkSettings.h"
#include "Platform/vpn/TunnelValues.h"
#include "Platform/vpn/VPNError.h"
#include "Platform/vpn/VPNProfile.h"

/// What a provider may ask of the process that runs it.
class TunnelHost {
public:
    /// The profile as it was saved when the tunnel was last started.
    virtual const VPNSettings &profile() const = 0;
    /// Takes the tunnel down: the provider's stop() follows in a later turn, once, with providerFailed. The error
    /// becomes the connection's last one. Does nothing for a tunnel that is down or going down.
    virtual void cancel(std::optional<VPNError> error = {}) = 0;
    /// Shows a running tunnel as reasserting, or as connected again.
    virtual void setReasserting(bool isReasserting) = 0;
    /// Keeps them with the tunnel's state, until it is down.
    virtual void setNetworkSettings(std::optional<NetworkSettings> settings) = 0;

protected:
    ~TunnelHost() = default;
};

/// What a tunnel extension implements. There is one for the life of the process, which stays for a minute after a
/// stop or a failed start and takes the next start. A start never overlaps another, or a stop.
class TunnelProvider {
public:
    virtual ~TunnelProvider() = default;

    /// Ends when the tunnel is up, or throws VPNError; stop() is never called after that. A stop that comes
    /// meanwhile cancels this task: let TaskCancelled pass, and stop() follows.
    virtual Task<> start(TunnelOptions options) = 0;
    /// The process is killed when this takes more than 20 s.
    virtual Task<> stop(StopReason reason) = 0;

    /// The computer goes to sleep, and has woken; always in pairs, the first between a start and its stop.
    virtual void sleep() = 0;
    virtual void wake() = 0;

    /// The reply to a program's message. Several may be open at once.
    virtual Task<std::optional<QByteArray>> handleMessage(QByteArray message) = 0;

    /// Both answer for TunnelEngine::shared() unless they are overridden.
    virtual QString deviceName() const;
    virtual TunnelTraffic traffic() const;
};

using MakeProvider = std::function<std::unique_ptr<TunnelProvider>(TunnelHost &)>;

/// Serves the VPN service that has started this process, which ends it when it is no longer needed.
/// The program's file, and its application name, are its key under "Extensions" in the brand.
///
///     QCoreApplication application(argc, argv);
///     const World world;
///     return runTunnelExtension([](TunnelHost &host) { return std::make_unique<Provider>(host); });
int runTunnelExtension(const MakeProvider &makeProvider);
