#include "ZuriruExt/watch/ZuriruNetworkMonitor.h"

#include "ZuriruExt/provider/TunnelLog.h"

static const char *nameOf(NetworkInterface::Type type)
{
    constexpr std::array names{"wifi", "cellular", "wiredEthernet", "loopback", "other"};
    return names.at(size_t(type));
}

void ZuriruNetworkMonitor::start()
{
    path_ = Network::shared().path.observe([this](const NetworkPath &path) { follow(path); });
    tunnelLog("Network monitor started");
}

void ZuriruNetworkMonitor::follow(const NetworkPath &path)
{
    const auto type = path.interfaces.isEmpty() ? std::nullopt : std::optional(path.interfaces.first().type);
    if (const auto before = std::exchange(lastInterfaceType_, type); before && type && before != type) {
        tunnelLog("Network changed: %s → %s, signaling reasserting", nameOf(*before), nameOf(*type));
        setReasserting(true);
        delayedClear_ = Clock::shared().after(0.3s, [this] { setReasserting(false); });
    }
    hooks_.setDeviceHasNetwork(path.isSatisfied());
    if (path.status == NetworkPath::Status::Unsatisfied) {
        tunnelLog("Network lost, signaling reasserting");
        setReasserting(true);
    } else if (isReasserting_ && path.isSatisfied()) {
        tunnelLog("Network restored, clearing reasserting");
        setReasserting(false);
    }
    const auto name = networkName(path);
    const bool isChange = std::exchange(hasSeenPath_, true);
    if (const auto before = std::exchange(networkName_, name); hooks_.onNetwork && (!isChange || before != name))
        hooks_.onNetwork(name, isChange);
}

std::optional<QString> ZuriruNetworkMonitor::networkName(const NetworkPath &path)
{
    using Type = NetworkInterface::Type;
    const auto uses = [&](Type type) {
        return std::ranges::find(path.interfaces, type, &NetworkPath::Interface::type) != path.interfaces.end();
    };
    if (path.isSatisfied() && (uses(Type::WiFi) || uses(Type::Wired)))
        return "wifi";
    return path.isSatisfied() && uses(Type::Cellular) ? std::optional<QString>("cellular") : std::nullopt;
}

void ZuriruNetworkMonitor::setReasserting(bool isReasserting)
{
    delayedClear_.stop();
    isReasserting_ = isReasserting;
    hooks_.setReasserting(isReasserting);
}
