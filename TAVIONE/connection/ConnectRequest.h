#pragma once

/// What a connect is asked for. The default request is the person's plain press.
struct ConnectRequest {
    /// A link, or the address of a list of them; none leaves the choice to the connect.
    std::optional<QString> profileSubscriptionUrl;
    bool isLocationSwitch = false;
    /// The person has not asked for this connect: it gives way to a switch-off, and to another VPN.
    bool automatic = false;
    /// The caller has passed the gate of the service channel itself.
    bool serviceChannelAuthorized = false;
    /// The application presses for the person, who may not look: a notification tells of a failure.
    bool isUnseen = false;
    /// The connect is the running burst's next attempt, and so no press, whatever `automatic` says.
    bool isFollowUp = false;

    bool isPress() const { return !automatic && !isFollowUp; }
    bool isSeen() const { return isPress() && !isUnseen; }
    bool operator==(const ConnectRequest &) const = default;
};
