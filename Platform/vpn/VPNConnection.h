#pragma once

#include "Platform/tasks/Task.h"
#include "Platform/tunnel/NetworkSettings.h"
#include "Platform/values/Published.h"
#include "Platform/vpn/TunnelValues.h"
#include "Platform/vpn/VPNError.h"

class VPNClient;

/// The tunnel of one profile, whoever raised it: this program, another, or the service on demand. Had from
/// VPNClient::connection(); it lives as long as the client.
class VPNConnection {
public:
    VPNConnection(VPNClient &client, QString profile) : client_(client), profile_(std::move(profile)) {}

    /// Assigned for every change and never repeated. A start goes through connecting, also one that fails; a
    /// stop and a cancel through disconnecting; a killed extension straight to disconnected. Invalid for a
    /// profile that was never saved, or is removed.
    Published<TunnelStatus> status{TunnelStatus::invalid};

    /// Why the last start failed or the tunnel fell by itself, which a program's next start forgets. Nothing after a
    /// stop or a planned fall, and once a tunnel is up again. It is there before the status tells of the end.
    const std::optional<VPNError> &lastError() const { return lastError_; }
    /// The tunnel's device while it is up; empty when it is down, or its engine has none.
    const QString &deviceName() const { return deviceName_; }
    /// How its engine has set that up; nothing while the tunnel is down.
    const std::optional<NetworkSettings> &networkSettings() const { return networkSettings_; }

    /// Ends when the service has taken the start, not when the tunnel is up: the status tells that. The start
    /// waits until an old tunnel is down, and changes nothing for one that is active. Throws VPNError.
    Task<> start(TunnelOptions options = {});
    /// Stops the tunnel, and holds on-demand back until the next start, 60 s at most.
    void stop(StopReason reason = StopReason::userInitiated);

    /// The running extension's reply, which may be none. Has no time limit of its own. Throws VPNError when no
    /// tunnel is active or it ends meanwhile.
    Task<std::optional<QByteArray>> sendMessage(QByteArray message);
    /// The counts of this moment, after the tunnel's end its last ones; nothing when they can't be had.
    Task<std::optional<TunnelTraffic>> traffic();

private:
    friend class VPNClient;

    VPNClient &client_;
    QString profile_;
    std::optional<VPNError> lastError_;
    QString deviceName_;
    std::optional<NetworkSettings> networkSettings_;
};
