#include "TAVIONE/connection/config/DataIntegrityMonitor.h"

#include "TAVICore/api/APIClient.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/policy/ClientPolicy.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/channel/ServiceChannel.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/shell/AppMessages.h"

static Task<> fetchMissingConfig(QString reason)
{
    auto &manager = VPNManager::shared();
    // A connect fetches what it needs itself.
    if (manager.status.get() == VPNStatus::connecting)
        co_return;
    if (storedPersonalConfig() && (hasStoredEntriesBlock() || !VPNEntries::shared().enabled))
        co_return;
    const auto pick = latestPick();
    try {
        // PersonalConfig would raise a sheet for a refusal, and nobody has pressed.
        const auto answer = co_await api::fetchVPNConfig();
        if (storedPersonalConfig() || !answer.subscriptionUrl)
            co_return;
        const auto served = co_await manager.config().loadConfig(*answer.subscriptionUrl);
        if (!storedPersonalConfig() && pick == latestPick())
            storePersonalConfig(served.config);
    } catch (const std::exception &error) {
        AppLogger::app.warning("Data integrity (%s): the configuration stays incomplete: %s", reason, error.what());
    }
}

DataIntegrityMonitor &DataIntegrityMonitor::shared()
{
    return World::shared<DataIntegrityMonitor>();
}

void DataIntegrityMonitor::start()
{
    activation_ = observe<AppDidBecomeActive>([this] { tasks_.start(check("foreground")); });
    checkLater();
}

void DataIntegrityMonitor::checkLater()
{
    timer_ = Clock::shared().after(Seconds(ClientPolicy::value("configRefetchSec")), [this] {
        tasks_.start(check("timer"));
        checkLater();
    });
}

Task<> DataIntegrityMonitor::check(QString reason)
{
    if (isChecking_ || !APIClient::shared().hasAuthToken())
        co_return;
    isChecking_ = true;
    const auto done = qScopeGuard([this] { isChecking_ = false; });
    const AccountEpoch asked;
    auto &manager = VPNManager::shared();
    if (manager.isOnServiceChannel()) {
        auto &insurance = manager.channel().insurance;
        insurance.clearFetchCooldown();
        co_await insurance.run();
    } else {
        co_await fetchMissingConfig(reason);
    }
    if (auto &locations = VPNLocationService::shared(); asked.isCurrent() && locations.locations().isEmpty())
        co_await locations.joinOrLoadLocations();
}
