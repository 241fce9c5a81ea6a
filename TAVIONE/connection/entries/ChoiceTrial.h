#pragma once

/// What the present attempts have shown of the chosen location. It is given up only when it had its try on a network
/// that works, and a tunnel is up elsewhere.
class ChoiceTrial {
public:
    using Group = std::optional<QString>;

    /// The location had its try. Until then every walk begins with it.
    void noteTried(const QString &group) { tried_ = group.toLower(); }
    /// What passed for a try was cut short by us or by the network.
    void forgetTry() { tried_.reset(); }
    bool hasTried(const Group &group) const { return group && tried_ == group->toLower(); }

    /// No node answers at all, which may be the network's fault: no entry is blamed, and no try counts.
    bool isNetworkSilent = false;

    /// The attempts go on elsewhere.
    void noteLeft(const QString &group) { left_ = group.toLower(); }
    bool hasLeft() const { return left_.has_value(); }
    /// The location that was left, once.
    Group takeLeft() { return std::exchange(left_, {}); }
    bool isLost(const QString &group) const { return hasTried(group) && !isNetworkSilent; }

    /// The tunnel is going back to a location that was left untried; wherever that ends, it doesn't do so again.
    bool isGoingBack = false;

private:
    Group tried_, left_;
};
