/*
 * Looks up the device's own address and that of the tunnel's exit, and keeps the last answers.
 * Showing the view and a change of status both end the running lookups and start those that fit
 * the present route. Answers pass through loadIPInfo, which checks the status again before storing
 * them, or come from the shared cache by way of showReal. The getters then hide what doesn't
 * apply, such as an exit address without a connection.
 */
#include "TAVIONE/popover/PopoverIPViewModel.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/values/Messages.h"
#include "TAVICore/api/APIClient.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/network/NetworkAPI.h"
#include "TAVICore/network/PublicIPGeoCache.h"
#include "TAVIONE/connection/VPNManager.h"

namespace {

constexpr auto loadLimit = 8s;
/// A tunnel that has just come up carries nothing yet.
constexpr auto settling = 2s;
constexpr auto retryPause = 10s;

const VPNStatus &status()
{
    return VPNManager::shared().status;
}

std::optional<IPInfoResponse> cached()
{
    return PublicIPGeoCache::shared().cached();
}

// Ends a lookup after loadLimit and swallows its failure, so the caller needs no handling of its
// own.
Task<> withinLimit(Task<> load)
{
    try {
        co_await withTimeout(loadLimit, load);
    } catch (const std::exception &) {
        // What is shown stays.
    }
}

} // namespace

PopoverIPViewModel::PopoverIPViewModel()
{
    // The status can be published again with the same state, for example with another message.
    // Only a new state may discard the exit address and restart the lookups.
    status_ = VPNManager::shared().status.observe([this, last = status().state](const VPNStatus &now) mutable {
        if (std::exchange(last, now.state) != now.state)
            statusChanged();
    });
    cache_ = observe<PublicIPGeoCacheUpdated>([this] { showReal(cached()); });
    language_ = Texts::shared().language.observe([this](const QString &) { Q_EMIT changed(); });
}

void PopoverIPViewModel::setShown(bool shown)
{
    if (std::exchange(isShown_, shown) == shown)
        return;
    loads_.endAll();
    if (!shown)
        return;
    // What the cache holds appears at once, before any lookup has answered.
    showReal(cached());
    // The exit lookup has no time limit because it repeats until it succeeds; the others end after
    // eight seconds.
    loads_.start(isConnected() ? loadExitIP() : withinLimit(loadIPInfo(false)));
    loads_.start(withinLimit(loadRealIP(isConnected())));
}

void PopoverIPViewModel::statusChanged()
{
    loads_.endAll();
    // Forgotten before the signal, so the view can't show the previous tunnel's exit for the new
    // one.
    vpnIPInfo_.reset();
    Q_EMIT changed();
    // Only the two settled states start a lookup; while connecting or disconnecting, none runs.
    if (isShown_ && status() == VPNStatus::disconnected)
        loads_.start(loadIPInfo(false));
    else if (isShown_ && isConnected())
        loads_.start(loadOnceSettled());
}

Task<> PopoverIPViewModel::loadOnceSettled()
{
    co_await sleep(settling);
    co_await loadExitIP();
}

/// Asks until the service has answered once.
Task<> PopoverIPViewModel::loadExitIP()
{
    // After a connect the first try comes at 2 seconds, and each further one 10 seconds after the
    // last has failed. An answer that loadIPInfo discards leaves vpnIPInfo_ empty and so counts as
    // a failure.
    do
        co_await loadIPInfo(true);
    while (!vpnIPInfo_ && co_await sleep(retryPause));
}

Task<> PopoverIPViewModel::loadIPInfo(bool connected)
{
    try {
        const auto info = co_await (connected ? api::fetchExitIPInfo() : api::fetchIPInfo());
        // The status may have changed while the answer was on its way, so it is checked again
        // here.
        if (connected && isConnected()) {
            vpnIPInfo_ = info;
            showReal(cached());
        } else if (!connected && status().isDown() && !APIClient::shared().isVPNActiveProvider()) {
            // On the way up or down, nobody knows whether the question went through the tunnel.
            co_await PublicIPGeoCache::shared().serviceNamed(info.query);
            co_await PublicIPGeoCache::shared().refreshIfNeeded(true);
            showReal(cached().value_or(info));
        }
    } catch (const std::exception &) {
        AppLogger::vpn.error("Failed to load IP: %@", std::current_exception());
    }
}

Task<> PopoverIPViewModel::loadRealIP(bool connected)
{
    // While connected, only the cache is read, as a question sent now could report the exit
    // instead of the device's own address.
    if (!connected)
        co_await PublicIPGeoCache::shared().refreshIfNeeded(false);
    showReal(cached());
}

void PopoverIPViewModel::showReal(const std::optional<IPInfoResponse> &info)
{
    // Missing info keeps the last known address but still signals; loadIPInfo relies on that to
    // announce a new exit address even with an empty cache.
    if (info)
        realIPInfo_ = info;
    Q_EMIT changed();
}

bool PopoverIPViewModel::isConnected()
{
    return status() == VPNStatus::connected;
}

QString PopoverIPViewModel::realIP() const
{
    const auto address = realIPInfo_ ? realIPInfo_->ip() : QString();
    // An own address equal to the exit's is hidden, so the same one never stands in both places.
    // The dashes count as no address.
    return address == "---" || address == vpnIP() ? QString() : address;
}

QString PopoverIPViewModel::realPlace() const
{
    // A non-empty realIP means that realIPInfo_ is set, which makes the access valid.
    return realIP().isEmpty() ? QString() : realIPInfo_->location();
}

QString PopoverIPViewModel::vpnIP() const
{
    return isConnected() && vpnIPInfo_ ? vpnIPInfo_->ip() : QString();
}

QString PopoverIPViewModel::vpnPlace() const
{
    const auto place = isConnected() && vpnIPInfo_ ? vpnIPInfo_->location() : QString();
    return place.isEmpty() ? place : localized("location_by_ip", place);
}
