#pragma once

#include "Platform/network/Network.h"
#include "Platform/time/Clock.h"

/// Follows the device's network while a tunnel runs, and has the tunnel shown as reconnecting while the network is
/// lost or changes its kind.
class ZuriruNetworkMonitor {
public:
    struct Hooks {
        std::function<void(bool)> setReasserting;
        std::function<void(bool)> setDeviceHasNetwork;
        /// Gets the network's name at the start, and whenever that changes.
        std::function<void(const QString &name, bool isChange)> onNetwork = [](const auto &, bool) {};
    };

    explicit ZuriruNetworkMonitor(Hooks hooks) : hooks_(std::move(hooks)) {}

    /// Begins with the path of the moment, and compares it with the last one seen before a stop.
    void start();
    void stop() { path_.stop(); }

    /// "wifi", which stands for a cable too, or "cellular". Empty without a network, and for any other kind.
    static QString networkName(const NetworkPath &path);

private:
    void follow(const NetworkPath &path);
    void setReasserting(bool isReasserting);

    Hooks hooks_;
    std::optional<NetworkInterface::Type> lastInterfaceType_;
    /// Nothing until the first path has come.
    std::optional<QString> networkName_;
    bool isReasserting_ = false;
    Timer delayedClear_;
    Observation path_;
};
