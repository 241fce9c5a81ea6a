#pragma once

// What programs and the VPN service say to each other. On the bus each is one JSON text.

#include "Platform/tunnel/NetworkSettings.h"
#include "Platform/vpn/TunnelValues.h"
#include "Platform/vpn/VPNError.h"
#include "Platform/vpn/VPNProfile.h"

namespace VPNBus {

/// The brand's, unless VPN_SERVICE_NAME names a service that was started by hand.
QString name();
constexpr auto path = "/vpn/Service";
constexpr auto interface = "vpn.Service";
/// Takes a VPNRequest and gives a VPNAnswer.
constexpr auto callMethod = "Call";
/// Carries a TunnelState.
constexpr auto changedSignal = "Changed";
/// The service ends on purpose, mostly for a log-out, and isn't to be started again at once.
constexpr auto endingSignal = "Ending";

} // namespace VPNBus

struct StoredProfile {
    QString id;
    VPNSettings settings;

    VPNProfile copy() const { return {id, settings}; }
    bool operator==(const StoredProfile &) const = default;
    void fields(JsonFields &json);
};

/// What the permission question needs to speak for the program that asks.
struct PermissionRequest {
    QString program;
    QString language;
    /// The name of the profile to be.
    QString profile;

    void fields(JsonFields &json);
};

struct VPNRequest {
    enum class Operation { loadAll, save, reload, remove, start, stop, sendMessage, traffic, activate };

    Operation operation{};
    QString profile;
    /// What a save changes: see VPNProfile::changes().
    QJsonObject changes;
    TunnelOptions options;
    int reason = 0;
    /// In base64, like the reply.
    QString message;
    /// The extension to activate.
    std::optional<QString> provider;
    /// What to ask the person before a new profile is saved.
    std::optional<PermissionRequest> permission;

    void fields(JsonFields &json);
};
const QStringList &textsOf(VPNRequest::Operation);

struct VPNAnswer {
    std::optional<VPNError> error;
    QList<StoredProfile> profiles;
    std::optional<QString> reply;
    std::optional<TunnelTraffic> traffic;

    void fields(JsonFields &json);
};

/// Told at every change, and of all profiles before the answer that lists them.
struct TunnelState {
    QString profile;
    TunnelStatus status = TunnelStatus::disconnected;
    std::optional<VPNError> lastError;
    QString deviceName;
    std::optional<NetworkSettings> networkSettings;

    void fields(JsonFields &json);
};
