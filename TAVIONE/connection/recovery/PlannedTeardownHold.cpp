#include "TAVIONE/connection/recovery/PlannedTeardownHold.h"

#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/TunnelRecords.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/flow/TrustZuriruService.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"

bool PlannedTeardownHold::readPlannedTeardown(bool consume)
{
    const bool isPlanned = PlannedTeardown::isYoungerThan(120s);
    if (consume)
        PlannedTeardown::clear();
    return isPlanned;
}

void PlannedTeardownHold::beginPlannedTeardownHold(bool planned)
{
    if (!planned) {
        endPlannedTeardownHold("disconnected");
        const VPNStatus before = manager_.status;
        manager_.setStatus(VPNStatus::disconnected);
        // Why it was given up stays to be read.
        if (before == VPNStatus::error)
            manager_.setStatus(before);
        return;
    }
    constexpr auto length = 20s;
    AppLogger::vpn.info(
        "Planned teardown by the extension — showing 'connecting' instead of 'disconnected' for up to %lds",
        length.count());
    isHolding_ = true;
    manager_.setStatus(VPNStatus::connecting);
    expiry_ = Clock::shared().after(length, [this] { expire(); });
}

void PlannedTeardownHold::endPlannedTeardownHold(const QString &reason)
{
    expiry_.stop();
    if (std::exchange(isHolding_, false))
        AppLogger::vpn.info("Planned-teardown hold ended (%s)", reason);
}

void PlannedTeardownHold::expire()
{
    using enum TrustZuriruStatus;
    const TrustZuriruStatus engine = TrustZuriruService::shared().status;
    if (engine == connecting || engine == reconnecting) {
        AppLogger::vpn.error(
            "Planned-teardown hold expired while the system is still raising the tunnel — arming the stuck watchdog");
        manager_.recovery().othersAttemptBegan(false);
    } else if (engine != connected) {
        // The status changes within the hold, so that this counts as no failed attempt.
        manager_.recovery().drops.bringBack("Planned-teardown hold expired without a tunnel — raising it");
    }
    isHolding_ = false;
}
