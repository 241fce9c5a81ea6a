#pragma once

#include "TAVICore/configurations/ConfigType.h"

/// What a connect is asked for. Without any of it, it is the person's plain press.
struct ConnectRequest {
    /// A link, or the address of a list of them; none leaves the choice to the connect.
    std::optional<QString> profileSubscriptionUrl;
    std::optional<ConfigType> profileConfigType;
    bool isLocationSwitch = false;
    /// Nobody has asked for it just now: it gives way to a switch-off, and to another VPN.
    bool automatic = false;
    /// The caller has passed the gate of the service channel itself.
    bool serviceChannelAuthorized = false;
    /// The next attempt of the running burst, and so no press, whatever `automatic` says.
    bool isFollowUp = false;

    bool isPress() const { return !automatic && !isFollowUp; }
    bool operator==(const ConnectRequest &) const = default;
};
