#include "TAVIONE/protection/ProtectionReconnect.h"

#include "Platform/tasks/Timing.h"
#include "Platform/values/Until.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"

static constexpr auto gatheringTime = 2s;

/// A tunnel on its way up may have read the old rules, and can't be reconnected yet.
static Task<> startIsOver()
{
    co_await until(VPNManager::shared().status,
                   [](const VPNStatus &status) { return status != VPNStatus::connecting; });
}

void ProtectionReconnect::now()
{
    isDue_ = true;
    if (!std::exchange(isRunning_, true))
        tasks_.start(run());
}

void ProtectionReconnect::soon()
{
    pause_ = Clock::shared().after(gatheringTime, [this] {
        if (isRunning_ || VPNManager::shared().status->isActive())
            now();
    });
}

void ProtectionReconnect::ifBehind()
{
    comparing_.cancel();
    comparing_ = tasks_.start([this]() -> Task<> {
        co_await sleep(gatheringTime);
        co_await startIsOver();
        const auto &vpn = VPNManager::shared();
        if (!co_await isCancelled() && vpn.status.get() == VPNStatus::connected && !vpn.isOnServiceChannel()
            && vpn.config().rules.runsOnOldRules())
            now();
    });
}

void ProtectionReconnect::forget()
{
    comparing_.cancel();
    pause_.stop();
    isDue_ = false;
}

Task<> ProtectionReconnect::run()
{
    auto &vpn = VPNManager::shared();
    co_await startIsOver();
    while (std::exchange(isDue_, false)) {
        isUnderWay = vpn.status.get() == VPNStatus::connected;
        co_await vpn.reconnectForProtectionChange();
        co_await startIsOver();
    }
    isUnderWay = false;
    isRunning_ = false;
}
