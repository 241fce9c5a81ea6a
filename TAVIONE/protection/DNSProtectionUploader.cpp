/*
 * Sends the day counts that are still pending to the service. The tunnel's status, an hourly timer
 * and the application's return all lead to maybeUpload(), which decides whether an attempt is due
 * and starts upload() as a task. inFlight_ keeps two uploads from overlapping, and lastAttemptAt_
 * spaces them out.
 */
#include "TAVIONE/protection/DNSProtectionUploader.h"

#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"
#include "TAVICore/protection/ProtectionAPI.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/shell/AppMessages.h"

static constexpr auto minGap = 60s;

DNSProtectionUploader &DNSProtectionUploader::shared()
{
    return World::shared<DNSProtectionUploader>();
}

void DNSProtectionUploader::start()
{
    // A second call would otherwise observe everything twice.
    if (!observations_.empty())
        return;
    observations_.push_back(VPNManager::shared().status.observe(
        [this](const VPNStatus &status) { statusChanged(status); }, Published<VPNStatus>::SkipRepeats));
    observations_.push_back(observe<AppDidBecomeActive>([this] { maybeUpload("open"); }));
}

void DNSProtectionUploader::statusChanged(const VPNStatus &status)
{
    // The timer runs on through states other than disconnected, so a short interruption does not
    // restart the hour.
    if (status == VPNStatus::disconnected)
        hourly_.reset();
    if (status != VPNStatus::connected)
        return;
    maybeUpload("connect");
    if (VPNManager::shared().config().rules.takeResolverRefresh())
        DNSProtectionModel::shared().reconnect();
    if (!hourly_)
        hourly_ = Clock::shared().every(1h, [this] { maybeUpload("hourly"); });
}

void DNSProtectionUploader::maybeUpload(const char *reason)
{
    // Uptime does not jump when the clock is set to another time.
    const auto now = Clock::shared().uptime();
    // After an attempt at 100 s, one at 159 s is refused and one at 160 s goes ahead. Failed
    // attempts count too; finding nothing to send does not.
    if (inFlight_ || (lastAttemptAt_ && now - *lastAttemptAt_ < minGap))
        return;
    const auto rules = DNSProtectionZuriruRules::load().value_or(DNSProtectionZuriruRules::Rules());
    const auto days = DNSProtectionDayStore::pendingUpload(rules.countryByNumber);
    if (days.isEmpty())
        return;
    inFlight_ = true;
    lastAttemptAt_ = now;
    tasks_.start([this, days, reason, counted = AccountEpoch()]() -> Task<> {
        // The counts were read before the task began; they are not sent if the account has changed
        // since.
        if (counted.isCurrent())
            co_await upload(days, reason);
        // Reached after a failure too, because upload() catches its errors; a flag left set would
        // stop all later uploads.
        inFlight_ = false;
    });
}

Task<> DNSProtectionUploader::upload(QList<DNSProtectionDay> days, const char *reason)
{
    const AccountEpoch asked;
    try {
        const auto ack = co_await api::postDNSProtectionStats(days);
        // Marked after the service has answered, so that days of a failed upload stay pending for
        // the next attempt.
        if (asked.isCurrent())
            DNSProtectionDayStore::markUploaded(days);
        AppLogger::vpn.info("protection stats sent (%s): days=%d accepted=%d skipped=%d", reason, days.size(),
                            ack.accepted, ack.skipped);
    } catch (...) {
        AppLogger::vpn.info("protection stats failed (%s): %s", reason, std::current_exception());
    }
}
