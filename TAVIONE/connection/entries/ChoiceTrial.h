#pragma once

/// What is known of the chosen location's try. It counts until a tunnel has stood, the attempts end without one, or the
/// person picks again.
class ChoiceTrial {
public:
    using Group = std::optional<QString>;

    /// No node answers at all, which may be the network's fault: no entry is blamed, and no try counts.
    bool isNetworkSilent = false;

    /// The location had its try. Until then every walk begins with it.
    void noteTried(const QString &group)
    {
        if (!isNetworkSilent)
            tried_ = group.toLower();
    }
    /// What passed for a try was cut short by us or by the network.
    void forgetTry() { tried_.reset(); }
    bool hasTried(const Group &group) const { return group && tried_ == group->toLower(); }

    /// The tunnel is going back to a location that was left untried; wherever that ends, it doesn't do so again.
    bool isGoingBack = false;

private:
    Group tried_;
};
