/*
 * Observes the device's network path and turns each update into calls of the hooks. An update is
 * compared with the interface type and network name kept from the one before, then passed on in a
 * fixed order: reasserting for a changed type, whether there is a network, reasserting for a loss
 * or return, and last the name if it differs.
 */
#include "ZuriruExt/watch/ZuriruNetworkMonitor.h"

#include "ZuriruExt/provider/TunnelLog.h"

static const char *nameOf(NetworkInterface::Type type)
{
    // The order must match the values of NetworkInterface::Type, which serve as the index; a value
    // past the end makes at() throw.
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
    // The type is stored even when there is none, so Wi-Fi, then nothing, then cellular is no
    // change here; the loss and return are handled below.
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
    const auto before = std::exchange(networkName_, networkName(path));
    // The first path is always reported, even with an empty name, because an unset optional
    // differs from any string. Going from Wi-Fi to cable keeps "wifi" and reports nothing.
    if (before != networkName_)
        hooks_.onNetwork(*networkName_, before.has_value());
}

QString ZuriruNetworkMonitor::networkName(const NetworkPath &path)
{
    using Type = NetworkInterface::Type;
    const auto uses = [&](Type type) {
        return path.isSatisfied() && std::ranges::count(path.interfaces, type, &NetworkPath::Interface::type) > 0;
    };
    if (uses(Type::WiFi) || uses(Type::Wired))
        return "wifi";
    return uses(Type::Cellular) ? "cellular" : "";
}

void ZuriruNetworkMonitor::setReasserting(bool isReasserting)
{
    // Drops a pending delayed clear, so that it can't undo the state set now, such as a loss of
    // the network.
    delayedClear_.stop();
    isReasserting_ = isReasserting;
    hooks_.setReasserting(isReasserting);
}
