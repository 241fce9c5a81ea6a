#include "TAVIWidgetCore/lookup/NetworkChangeMonitor.h"

#include "Platform/network/Network.h"

NetworkChangeMonitor::NetworkChangeMonitor(std::function<void()> onChange)
{
    const auto updated = [this, onChange](const auto &) { debounce_ = Clock::shared().after(0.5s, onChange); };
    path_ = Network::shared().path.observe(updated);
    // Another network behind the same interface, or another's VPN, shows only here.
    sources_ = Network::shared().sources.observe(updated);
}
