#pragma once

#include "TAVICore/configurations/ConfigType.h"

/// What a caller wants of a connect. As it stands, it is the person's press: `connect({})`.
struct ConnectRequest {
    /// A configuration's link, or the address of a list of them. Without one the connect chooses.
    std::optional<QString> profileSubscriptionUrl;
    std::optional<ConfigType> profileConfigType;
    bool isLocationSwitch = false;
    /// Nobody asked for it: it yields to a switch-off and to another VPN.
    bool automatic = false;
    /// The caller has passed the service channel's gate, and may use the built-in account.
    bool serviceChannelAuthorized = false;
    /// The next try after a failed attempt. It stays in that attempt's burst, also when that was a press.
    bool isFollowUp = false;

    bool isPress() const { return !automatic && !isFollowUp; }
};
