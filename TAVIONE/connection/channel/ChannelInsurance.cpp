/*
 * Moves both the next automatic start and the live tunnel from the service channel to a personal
 * configuration, in passes that run one at a time. A pass fetches the configuration if there is
 * none, repoints what is stored, then switches a connected tunnel. While the channel stays marked
 * after that, a timer starts further passes. forceRecoverConfig() does its own fetch first and
 * ends with such a pass.
 */
#include "TAVIONE/connection/channel/ChannelInsurance.h"

#include "Platform/defaults/Defaults.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"

Task<> ChannelInsurance::run()
{
    if (isHealing_ || !ServiceChannel::isMarked())
        co_return;
    isHealing_ = true;
    // The pass is a task of its own and clears isHealing_ itself, so it doesn't depend on a caller
    // that may be cancelled while waiting.
    const auto pass = tasks_.start([this]() -> Task<> {
        co_await heal();
        isHealing_ = false;
    });
    co_await pass.ended();
}

Task<> ChannelInsurance::heal()
{
    auto &channel = manager_.channel();
    if (!channel.personalConfig()) {
        // After a failure at uptime 1000 s, passes before 1120 s end here. A successful fetch or
        // clearFetchCooldown() lifts the wait.
        if (fetchFailedAt_ && Clock::shared().uptime() - *fetchFailedAt_ < 120s)
            co_return;
        const bool fetched = co_await fetch("heal_bundle");
        fetchFailedAt_ = fetched ? std::nullopt : std::optional(Clock::shared().uptime());
        if (!fetched)
            co_return;
    }
    // Both are read again because the channel may have been left during the fetch.
    const auto personal = channel.personalConfig();
    if (!personal || !ServiceChannel::isMarked())
        co_return;

    const auto &status = manager_.status.get();
    if (status == VPNStatus::connecting || status == VPNStatus::disconnecting) {
        AppLogger::vpn.info("Foreground insurance: status %s transitional — deferring on-demand repoint to avoid "
                            "live/persisted divergence",
                            status.label());
    } else {
        channel.clearServiceChannelMarks(*personal);
        AppLogger::vpn.error("Foreground insurance: vpn_config.json repointed bundle → personal — on-demand will raise "
                             "the user's own tunnel");
    }
    if (status == VPNStatus::connected && !manager_.flow().isSwitching) {
        // switchLiveZuriruToPersonal() returns at once unless isOnBundledServiceAccount_ is set,
        // and this pass has checked just the stored marks.
        channel.assumeOnChannel();
        co_await channel.switchLiveZuriruToPersonal();
    }
    retryIfStillOnChannel();
}

Task<bool> ChannelInsurance::fetch(QString trigger)
{
    try {
        storePersonalConfig((co_await manager_.config().fetchConfigWithRetries(3, trigger)).config);
    } catch (const std::exception &) {
        co_return false;
    }
    // A fetch counts as successful when the configuration can be read back from the store.
    co_return storedPersonalConfig().has_value();
}

void ChannelInsurance::retryIfStillOnChannel()
{
    constexpr int mostRetries = 6;
    if (!ServiceChannel::isMarked()) {
        retries_ = 0;
    } else if (retries_ < mostRetries) {
        // The count rises inside the arguments of this log call; without it the retries would have
        // no limit. It starts over once a pass finds the channel unmarked.
        AppLogger::vpn.error("Still on the bundle after a heal pass — retrying in 2s (attempt %ld/%ld)", ++retries_,
                             mostRetries);
        retry_ = Clock::shared().after(2s, [this] { tasks_.start(run()); });
    }
}

Task<QString> ChannelInsurance::forceRecoverConfig()
{
    VPNLocationService::dropPendingAssignment("reset_vpn_config from the server");
    QString outcome = "already_had_config";
    if (!storedPersonalConfig()) {
        // Goes to fetch() directly, so the 120 s wait after a failed pass doesn't hold back a
        // request from the service.
        if (co_await fetch("reset_vpn_config")) {
            outcome = "installed";
            AppLogger::vpn.info("forceRecoverConfig: re-fetched + installed personal config (reset_vpn_config)");
        } else {
            outcome = "fetch_failed";
            AppLogger::vpn.error("forceRecoverConfig: personal config STILL unavailable (network?) — nothing "
                                 "installed; user retries on next open/connect");
        }
    }
    if (manager_.isSwitchedOff()) {
        AppLogger::vpn.info("forceRecoverConfig: user deliberately turned VPN OFF (tavi_user_disabled_vpn=true) — "
                            "config refreshed but NOT re-arming auto-connect (respect manual-off)");
    } else {
        Defaults::standard().remove("tavi_did_auto_connect_once");
    }
    // The outcome is settled before this pass: it tells of the configuration, not of whether the
    // tunnel has left the channel.
    co_await run();
    co_return outcome;
}
