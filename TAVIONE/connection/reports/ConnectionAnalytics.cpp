/*
 * Turns the connection's ups and downs into analytics events and signals for the rating prompt. An
 * attempt stamps a start time, the tunnel coming up spends it and stamps its own, and a disconnect
 * spends that one to give the session's length. A tunnel still up after thirty seconds is a good
 * moment for the prompt, while a refused permission or a failed connect is a bad one.
 */
#include "TAVIONE/connection/reports/ConnectionAnalytics.h"

#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/prompts/AppRatingPrompter.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/telemetry/AnalyticsService.h"

static constexpr auto stableAfter = 30s;

/// Gives the time since a moment and forgets the moment. Gives zero when there is none.
static Seconds takeTimeSince(std::optional<Seconds> &moment)
{
    // A start at 100 s read at 104.5 s gives 4.5 s; a second call finds nothing, and `now - now`
    // gives zero.
    const auto now = Clock::shared().uptime();
    return now - std::exchange(moment, {}).value_or(now);
}

ConnectionAnalytics &ConnectionAnalytics::shared()
{
    return World::shared<ConnectionAnalytics>();
}

void ConnectionAnalytics::trackConnectAttempt()
{
    attemptedAt_ = Clock::shared().uptime();
    AnalyticsService::logConnectAttempted(BrandConfig::current().vpnProfileName);
}

void ConnectionAnalytics::countConnectionForRating()
{
    const auto &server = VPNManager::shared().selectedServer.get();
    AnalyticsService::logConnected(BrandConfig::current().vpnProfileName, server ? server->countryCode : "unknown",
                                   qint64(takeTimeSince(attemptedAt_) / 1ms));
    connectedAt_ = Clock::shared().uptime();
    stability_ = Clock::shared().after(stableAfter, [this] {
        // The status is looked at again here because trackDisconnect() leaves the timer running.
        if (VPNManager::shared().status.get() == VPNStatus::connected)
            tasks_.start(AppRatingPrompter::shared().track({AppRatingEvent::vpnConnectedSuccessfully}));
    });
}

void ConnectionAnalytics::trackDisconnect(const QString &reason)
{
    attemptedAt_.reset();
    AnalyticsService::log("vpn_disconnect",
                          {{"duration_sec", qint64(takeTimeSince(connectedAt_).count())}, {"reason", reason}});
}

void ConnectionAnalytics::trackPermissionDenied(const QString &errorCode)
{
    AnalyticsService::logPermissionDenied(errorCode);
    noteBadMoment();
}

void ConnectionAnalytics::trackConnectFailure(const QString &reason, const QString &errorCode)
{
    AnalyticsService::logConnectFailed(reason, errorCode, BrandConfig::current().vpnProfileName);
    noteBadMoment();
}

void ConnectionAnalytics::noteBadMoment()
{
    // An attempt that came to nothing must not lend its start to a later connection.
    attemptedAt_.reset();
    stability_.stop();
    tasks_.start(AppRatingPrompter::shared().track({AppRatingEvent::vpnDisconnectFailure}));
}
