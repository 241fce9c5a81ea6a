/*
 * Times a run of the service channel and ends it once its window is over. arm() starts poll(),
 * which between sleeps lets the insurance try to move the tunnel onto a personal configuration.
 * When the window has passed and the status has settled on connected, handleDeadline() tries once
 * more for that configuration, and cut() takes the tunnel down if there is none. Time counts from
 * the channel's activation stamp, not from arm(), so arming again doesn't extend a run.
 */
#include "TAVIONE/connection/channel/ChannelDeadline.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/profile/TunnelProfile.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"

static constexpr auto period = 30s;

// A channel without an activation stamp counts as up for 0 s, so poll() has to look for a missing
// stamp itself.
static bool isOverdue()
{
    return std::chrono::seconds(serviceChannelUptime().value_or(0)) >= serviceChannelWindow;
}

void ChannelDeadline::arm()
{
    cancel();
    poll_ = tasks_.start(poll());
}

/// What may leave the channel runs in tasks of its own: leaving cancels this one.
Task<> ChannelDeadline::poll()
{
    auto &channel = manager_.channel();
    const auto &status = manager_.status.get();
    // A run can outlast its window by a sleep and a pass of the insurance: with a window of 300 s,
    // a check at 290 s passes and the next comes after 320 s.
    while (!isOverdue()) {
        if (!co_await sleep(period) || status == VPNStatus::disconnected)
            co_return;
        if (!serviceChannelUptime()) {
            AppLogger::vpn.error("Service channel deadline: the channel has no activation stamp — nothing to time");
            co_return;
        }
        co_await tasks_.start(channel.insurance.run()).ended();
        // If the insurance has moved the tunnel, endRun() has cancelled this poll.
        if (co_await isCancelled())
            co_return;
        if (isOverdue())
            break;
        if (const auto tunnel = manager_.profile().tunnelStatus();
            tunnel == TunnelStatus::invalid || tunnel == TunnelStatus::disconnected)
            co_return;
        channel.reportStillActive();
    }
    while (status == VPNStatus::connecting || status == VPNStatus::disconnecting) {
        AppLogger::vpn.info("Bundle deadline hit a transitional state (%s) — re-checking in 30s", status.label());
        if (!co_await sleep(period))
            co_return;
    }
    if (status == VPNStatus::connected && !co_await isCancelled())
        tasks_.start(handleDeadline());
}

Task<> ChannelDeadline::handleDeadline()
{
    auto &channel = manager_.channel();
    const int generation = manager_.flow().connectGeneration();
    std::exception_ptr error;
    try {
        if (!channel.personalConfig())
            storePersonalConfig((co_await manager_.config().fetchConfigWithRetries(3, "bundle_deadline")).config);
    } catch (const std::exception &) {
        error = std::current_exception();
    }
    // A connect begun during the fetch, or a channel already left, makes this deadline void.
    if (manager_.flow().connectGeneration() != generation || !channel.isOnBundledServiceAccount())
        co_return;
    if (channel.personalConfig())
        co_await channel.closeServiceChannel("bundle_deadline");
    else
        co_await cut(error);
}

Task<> ChannelDeadline::cut(std::exception_ptr error)
{
    constexpr auto reason = "config_unreachable";
    AppLogger::vpn.error("Bundle teardown: config unreachable (%s) — channel down, the person decides when to retry",
                         error);
    ClientEventQueue::shared().track(
        {.event = "connect_stuck", .reason = reason, .state = "bundle_deadline", .result = "channel_down"});
    manager_.disconnect(false);
    // Doesn't wait for the tunnel to fall, since tunnelWentDown() would then close the channel as
    // "disconnected".
    co_await manager_.channel().closeServiceChannel(reason);
    manager_.recovery().giveUp({.reason = reason, .noticeReason = reason});
}
