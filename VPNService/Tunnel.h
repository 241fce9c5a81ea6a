#pragma once

#include "Platform/time/Clock.h"
#include "VPNService/ExtensionLine.h"

/// The one tunnel that the service runs at a time, and the extension behind it.
class Tunnel {
public:
    using Reply = std::function<void(const VPNAnswer &)>;

    /// An extension that is still stopping then is killed.
    static constexpr auto stopLimit = 20s;
    /// How long an extension stays without a tunnel: its asks and reports outlive that.
    static constexpr auto idleLife = 60s;

    Tunnel(LaunchExtension launch, std::function<void(const TunnelState &)> changed);

    /// The state of the profile that was started last.
    const TunnelState &state() const { return state_; }
    bool isDown() const { return state_.status == TunnelStatus::disconnected; }

    /// For a program: waits until the old tunnel is down, and stops it when it is another profile's.
    void start(const StoredProfile &profile, const TunnelOptions &options);
    /// For on-demand, while the tunnel is down. The last error stays until this start has come to something.
    void startAgain(const StoredProfile &profile) { begin({profile, std::nullopt}); }
    /// Takes back a start that waits, too.
    void stop(const QString &profile, StopReason reason);
    void stopAny(StopReason reason);
    /// Has the extension answer a sendMessage or a traffic.
    void ask(const VPNRequest &request, Reply reply);

private:
    struct Start {
        StoredProfile profile;
        TunnelOptions options;
    };
    struct Running {
        QString provider;
        std::unique_ptr<ExtensionLine> line;
        Observation reports;
        Observation end;
    };

    void beginNext();
    void begin(const Start &start);
    void launch(const QString &provider);
    void lower(StopReason reason);
    void receive(const ExtensionReport &report);
    void setStatus(TunnelStatus status);
    void lose(const QString &why);
    void finish(const std::optional<VPNError> &error);
    VPNAnswer answerWhenDown(const QString &profile) const;

    LaunchExtension launch_;
    std::function<void(const TunnelState &)> changed_;
    TunnelState state_;
    std::optional<Start> next_;
    std::optional<TunnelTraffic> lastTraffic_;
    std::map<int, Reply> questions_;
    int lastQuestion_ = 0;
    std::optional<Running> extension_;
    /// Either of the two limits.
    Timer limit_;
};
