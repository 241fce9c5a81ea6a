#include "TAVIONE/protection/ProtectionReconnect.h"

#include "Platform/tasks/Timing.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/PersonalConfig.h"

static constexpr auto gatheringTime = 2s;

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
        const auto &vpn = VPNManager::shared();
        co_await vpn.config().rules.startIsOver();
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
    const auto &rules = vpn.config().rules;
    co_await rules.startIsOver();
    while (std::exchange(isDue_, false)) {
        isUnderWay = vpn.status.get() == VPNStatus::connected;
        co_await vpn.reconnectForProtectionChange(requests_.ended());
        co_await rules.startIsOver();
        co_await requests_.ended();
    }
    isUnderWay = false;
    isRunning_ = false;
}
