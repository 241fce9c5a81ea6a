/*
 * Raises the service channel by lowering the present tunnel, storing the built-in source and
 * connecting repeatedly until the channel is up, the time runs out or the person switches off. A
 * DisplacedTunnel remembers the person's own tunnel meanwhile: after a success it watches the
 * channel, and after a failure it brings that tunnel back.
 */
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/connection/restricted/DisplacedTunnel.h"

Task<bool> RestrictedAreaBootstrap::raiseServiceChannel(Seconds within)
{
    auto &manager = VPNManager::shared();
    if (manager.status.get() == VPNStatus::connected && manager.isOnServiceChannel()) {
        reportChannelUp();
        co_return true;
    }
    // Must be made before the lowering, because its constructor notes whether the person has a
    // tunnel at this moment.
    const DisplacedTunnel own;
    const int userOffCount = manager.userOffCount();
    if (manager.status.get() != VPNStatus::disconnected) {
        AppLogger::vpn.info("RestrictedAreaBootstrap: lowering current tunnel before raising the service channel");
        co_await lowerTunnel();
    }
    ensureBuiltInServiceSource();

    // The clock starts after the lowering, so the wait for the old tunnel to go down isn't taken
    // from `within`.
    const auto deadline = Clock::shared().uptime() + within;
    const auto timeLeft = [&] {
        // A switch-off changes the count, which makes the time left zero and so ends the loop and
        // its pauses.
        return manager.userOffCount() == userOffCount ? deadline - Clock::shared().uptime() : 0s;
    };
    int attempts = 0;
    while (timeLeft() > 0s && !co_await isCancelled()) {
        ++attempts;
        try {
            co_await manager.connect(channelRequest());
        } catch (const std::exception &) {
            AppLogger::vpn.error("RestrictedAreaBootstrap attempt %ld: connect failed: %@", attempts,
                                 std::current_exception());
        }
        // Each attempt gets 1 to 15 s: with 40 s left it waits 15 s, with 6 s left 6 s, and with
        // 0.3 s left 1 s. The whole may thus run slightly past `within`. A connect that threw is
        // waited for as well.
        if (co_await manager.waitForStatus(VPNStatus::connected, std::clamp<Seconds>(timeLeft(), 1s, 15s))) {
            reportChannelUp();
            own.watchChannel();
            co_return true;
        }
        if (manager.userOffCount() == userOffCount)
            co_await lowerTunnel();
        if (timeLeft() > 0s)
            co_await sleep(2s);
        // A press in that pause comes first, and its tunnel may do as well.
        if (manager.flow().isConnectInFlight() || manager.status->isActive())
            co_return co_await manager.waitForStatus(VPNStatus::connected, timeLeft());
    }
    AppLogger::vpn.error("RestrictedAreaBootstrap: not .connected within %lds after %ld attempt(s)",
                         qint64(within / 1s), attempts);
    co_await own.bringBack();
    co_return false;
}

// The retries are called off before the disconnect, so that none of them raises a tunnel again
// behind it. DisplacedTunnel::bringBack() expects the connect generation to rise by one here, so a
// further disconnect or connect in this method would make it give up. The wait ends after 3 s even
// if the tunnel is still not down, and callers aren't told.
Task<> RestrictedAreaBootstrap::lowerTunnel()
{
    auto &manager = VPNManager::shared();
    manager.recovery().stopBurst("service_channel");
    manager.recovery().network.cancelNetworkRetry();
    manager.disconnect(false);
    co_await manager.waitForStatus(VPNStatus::disconnected, 3s);
}

void RestrictedAreaBootstrap::ensureBuiltInServiceSource()
{
    auto &store = SubscriptionStore::shared();
    if (!ServiceAccount::exists() || store.getProtectedSubscription() || store.hasPersonalConfigOnRecord())
        return;
    const auto link = builtInServiceChannelConfig();
    auto source = store.addSubscription(link, brandTitle(), true, true);
    // `source` is a copy, so the link reaches the store only through the update that follows.
    source.configStrings = {link};
    store.updateSubscription(source);
}

ConnectRequest RestrictedAreaBootstrap::channelRequest()
{
    return {.profileSubscriptionUrl = builtInServiceChannelConfig(), .serviceChannelAuthorized = true};
}

// The event is sent on every call, also when the channel was already up or has just been replaced;
// only the change of address depends on the channel.
void RestrictedAreaBootstrap::reportChannelUp()
{
    // The person's own tunnel may have taken the channel's place meanwhile, and nothing would take the address back.
    if (VPNManager::shared().isOnServiceChannel())
        ServiceChannel::useDirectAddress();
    ClientEventQueue::shared().track({.event = "bootstrap_k3"});
}
