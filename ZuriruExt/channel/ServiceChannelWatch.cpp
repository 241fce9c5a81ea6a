#include "ZuriruExt/channel/ServiceChannelWatch.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "ZuriruExt/channel/VPNTransition.h"

static constexpr auto checkPeriod = 20s;
/// For so long the application has the channel to itself for fetching the person's configuration.
static constexpr auto fetchAfter = 60s;

ServiceChannelWatch::ServiceChannelWatch(const QString &raisedConfig, ClientPolicy::Log log,
                                         std::function<void()> cancel)
    : raisedConfig_(raisedConfig),
      raisedMarks_(ServiceChannelMarks::stored()),
      log_(log),
      cancel_(std::move(cancel)),
      fetcher_(log)
{
    tasks_.start(watch());
}

Task<> ServiceChannelWatch::watch()
{
    while (!serviceChannelPeriodicCheck())
        co_await sleep(checkPeriod);
    cancel_();
}

bool ServiceChannelWatch::serviceChannelPeriodicCheck()
{
    restoreMarks();
    if (isServiceChannelUp() && serviceChannelUptime() > fetchAfter.count())
        fetcher_.fetchPersonalConfigIfNeeded();

    const auto verdict = serviceChannelCapCheck(raisedConfig_);
    // Where the hand-over can't be written down, every start makes it anew: to cancel these would never end.
    if (verdict.kind == ServiceChannelCapVerdict::handOver && !isServiceAccountConfig(raisedConfig_)
        && !TunnelConfigFile::write(verdict.config))
        return false;

    const auto uptime = serviceChannelUptime();
    const auto postFired = [&](const char *action) {
        postVPNTransition({.event = "layer-fire", .stage = "watchdog", .action = action, .elapsedSec = uptime});
    };
    const auto postClosed = [&](const char *reason) {
        postVPNTransition({.event = "service-channel", .stage = "closed", .elapsedSec = uptime, .reason = reason});
    };
    if (verdict.kind == ServiceChannelCapVerdict::cut) {
        postFired("refuse");
        postClosed("no_personal_config");
        leaveServiceChannel();
    } else if (verdict.kind == ServiceChannelCapVerdict::handOver) {
        postClosed("bundle_deadline");
        handOverToPersonalConfig(verdict.config);
        postFired("swap");
    }
    return verdict.kind != ServiceChannelCapVerdict::within;
}

/// Who points the next start at the person's configuration clears the marks, while this tunnel is still the
/// channel's: its window would never end.
void ServiceChannelWatch::restoreMarks() const
{
    if (!isServiceAccountConfig(raisedConfig_))
        return;
    if (const auto next = appGroupZuriruConfig(); next.isEmpty() || isServiceAccountConfig(next))
        return;
    QStringList restored;
    ServiceChannelMarks::update([&](ServiceChannelMarks &marks) {
        const auto restore = [&]<class T>(const char *name, T &mark, const T &raised) {
            if (mark == T() && raised != T()) {
                mark = raised;
                restored << name;
            }
        };
        restore("flag", marks.active, true);
        restore("start", marks.activatedAt, raisedMarks_.activatedAt);
        restore("session id", marks.sessionId, raisedMarks_.sessionId);
    });
    if (!restored.isEmpty())
        log_("Service channel: still up after its marks were cleared — restored " + restored.join(", "));
}
