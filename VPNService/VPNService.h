#pragma once

#include "Platform/tasks/Promise.h"
#include "Platform/tasks/TaskOwner.h"
#include "VPNService/OnDemand.h"

/// What the VPN service does for the programs that call it (see VPNClient), apart from bus, processes and windows:
/// main() gives it those, and TestVPN others.
class VPNService {
public:
    struct Surroundings {
        std::function<Task<bool>(PermissionRequest)> askPermission;
        std::function<bool(const QString &provider)> canLaunch;
        LaunchExtension launch;
        std::function<void(const TunnelState &)> announce;
    };
    explicit VPNService(Surroundings surroundings);

    /// The request has taken effect when this returns, unless the person must be asked. The reply comes once.
    void handle(const VPNRequest &request, const Tunnel::Reply &reply);
    /// A new profile, without any question.
    StoredProfile add(const VPNSettings &settings);

    /// For the end of the session: stops the tunnel, starts no other, and ends when it is down.
    Task<> end();

private:
    VPNAnswer perform(const VPNRequest &request);
    Task<> addWithPermission(VPNSettings settings, PermissionRequest asker, Tunnel::Reply reply);
    StoredProfile change(const QString &id, const QJsonObject &changes);
    void remove(const QString &id);
    void start(const QString &id, const TunnelOptions &options);
    StoredProfile stored(const QString &id, VPNError::Code otherwise);
    VPNAnswer describe(const QList<StoredProfile> &profiles) const;
    void noteState(const TunnelState &state);

    Surroundings surroundings_;
    ProfileStore profiles_;
    Tunnel tunnel_;
    /// Gone from the end of the session on.
    std::optional<OnDemand> onDemand_;
    /// The question that the person sees, and the name and provider that it is about.
    Task<bool> question_;
    std::pair<QString, QString> subject_;
    Promise<> ended_;
    TaskOwner tasks_;
};
