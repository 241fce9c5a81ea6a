/*
 * Stands between the VPN service and one provider, which it owns. Orders come in through receive()
 * and sleep through setAsleep(); the provider answers through the TunnelHost overrides, and what
 * results goes out through the one report function.
 */
#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/tasks/TaskOwner.h"
#include "Platform/tunnel/ExtensionMessages.h"
#include "Platform/tunnel/TunnelProvider.h"

/// Calls a provider as the VPN service orders, in the order that TunnelProvider promises, and reports what becomes
/// of its tunnel.
class ExtensionHost final : public TunnelHost {
public:
    ExtensionHost(const MakeProvider &makeProvider, std::function<void(const ExtensionReport &)> report);

    void receive(const ExtensionOrder &order);
    void setAsleep(bool isAsleep);

    const VPNSettings &profile() const override { return profile_; }
    void cancel(std::optional<VPNError> error = {}) override;
    void setReasserting(bool isReasserting) override;
    void setNetworkSettings(std::optional<NetworkSettings> settings) override;

private:
    void start(const ExtensionOrder &order);
    void stop(StopReason reason);
    Task<> run();
    Task<> answerMessage(int question, QByteArray message);
    void setStatus(TunnelStatus status);
    void reportState();
    void end(const VPNAnswer &last);

    std::function<void(const ExtensionReport &)> report_;
    VPNSettings profile_;
    TunnelStatus status_ = TunnelStatus::disconnected;
    // What the final report gives as the cause; cleared by each start.
    std::optional<VPNError> error_;
    std::optional<NetworkSettings> networkSettings_;
    bool isReasserting_ = false;
    bool isAsleep_ = false;
    Task<> starting_;
    // Settled by stop() with its reason, and awaited by run().
    Promise<StopReason> stopping_;
    // Made after the fields above, as its maker already gets this host. tasks_ is declared later
    // and so is destroyed first, while the provider that its tasks call still exists.
    std::unique_ptr<TunnelProvider> provider_;
    TaskOwner tasks_;
};
