#pragma once

#include "Platform/tasks/TaskOwner.h"
#include "Platform/vpn/VPNClient.h"
#include "Platform/vpn/VPNMessages.h"

class TunnelHost;
class TunnelProvider;

/// A test's VPN service, `world.vpn`: the real rules of the service and of the extension's host, on-demand
/// included, in the test's process and on its clock. The test plays the person and the provider. Left alone,
/// the person agrees, and tunnels rise and stop at once. What the test does here shows after settle().
class TestVPN : public VPNClient {
public:
    TestVPN();
    ~TestVPN() override;

    /// A profile that an earlier run has left.
    VPNProfile add(const VPNSettings &settings);
    /// The profiles as they are stored now.
    QList<VPNProfile> profiles();

    /// What the person answers; with nothing the question stays open until answer().
    std::optional<bool> permission = true;
    PermissionRequest lastQuestion;
    void answer(bool isGranted);
    int questions = 0;

    /// Operations that fail while they are listed: "loadAll", "save", "reload", "remove", "start", "stop",
    /// "sendMessage", "traffic", "activate".
    QMap<QString, VPNError> failingCalls;
    /// The operations that were called, in their order.
    QStringList calls;

    struct Start {
        VPNSettings profile;
        TunnelOptions options;
    };
    /// What the provider was asked.
    QList<Start> starts;
    QList<StopReason> stops;
    QByteArrayList messages;
    /// How often the extension's process would have been started.
    int launches = 0;

    /// The provider's start, which may wait and may throw VPNError. It runs before the two below are looked at.
    std::function<Task<>(Start)> onStart;
    /// The errors of the next starts; when none is left a start succeeds.
    QList<VPNError> failingStarts;
    /// Keeps tunnels connecting until finishStart(), or disconnecting until finishStop().
    bool holdsStarts = false;
    bool holdsStops = false;
    void finishStart(std::optional<VPNError> error = {});
    void finishStop();
    /// The provider's reply; without this there is none.
    std::function<Task<std::optional<QByteArray>>(QByteArray)> onMessage;
    /// What the engine reports.
    QString deviceName = "tun0";
    TunnelTraffic traffic;

    /// Makes a provider to run in place of the one that the members above play.
    std::function<std::unique_ptr<TunnelProvider>(TunnelHost &)> makeProvider;

    /// Starts or stops a profile, by default the first, as another program would.
    void raise(const VPNProfile &profile = {});
    void lower(const VPNProfile &profile = {});
    /// The provider cancels its tunnel.
    void drop(std::optional<VPNError> error = {});
    void setReasserting(bool isReasserting);
    void killExtension();
    /// The extension ends with it. As on the bus, the next call starts it anew, or else the client a second later.
    void killService();
    /// The status of the first profile.
    TunnelStatus status();

protected:
    void send(const VPNRequest &request, Promise<VPNAnswer> answer) override;

private:
    class Provider;
    class Extension;
    struct Running;
    Running &running();
    QString idOf(const VPNProfile &profile);

    std::unique_ptr<Running> running_;
    TaskOwner tasks_;
};
