/*
 * Runs the update of the configurations and the repair as tasks of one shared object. Each job has
 * a flag that is set before its task starts and cleared before its result is posted, so a second
 * call meanwhile does nothing, and receivers of the result find the job ended.
 */
#include "TAVIONE/settings/Maintenance.h"

#include "Platform/time/Clock.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/restricted/VPNRepairService.h"

// An empty answer is thrown into the same handler as a failed fetch, so neither replaces the
// stored configurations.
static Task<bool> update(StoredSubscription source, AccountEpoch asked)
{
    try {
        const auto configs = co_await api::fetchSubscriptionConfigs(source.url);
        if (configs.isEmpty())
            throw std::runtime_error("it has no configurations");
        // The account may have changed during the fetch; the answer then belongs to the earlier
        // one and is not stored.
        co_return asked.isCurrent() && SubscriptionStore::shared().storeConfigs(source, configs);
    } catch (const std::exception &) {
        AppLogger::app.error("UpdateServers failed for %s: %@", source.name, std::current_exception());
        co_return false;
    }
}

Maintenance &Maintenance::shared()
{
    return World::shared<Maintenance>();
}

void Maintenance::updateServers()
{
    if (isUpdatingServers)
        return;
    isUpdatingServers = true;
    tasks_.start(updateAll());
}

void Maintenance::repair()
{
    if (isRepairing)
        return;
    isRepairing = true;
    tasks_.start(runRepair());
}

Task<> Maintenance::updateAll()
{
    const AccountEpoch asked;
    SourcesUpdated count;
    for (const auto sources = SubscriptionStore::shared().subscriptions().get(); const auto &source : sources) {
        // Picks the counter to raise: three sources of which one fails give updated 2 and failed
        // 1. Once the account has changed, the remaining sources are skipped.
        if (asked.isCurrent())
            ++(co_await update(source, asked) ? count.updated : count.failed);
    }
    isUpdatingServers = false;
    if (!asked.isCurrent())
        co_return;
    post(count);
    if (count.updated > 0)
        post(SubscriptionUpdated{});
}

Task<> Maintenance::runRepair()
{
    const auto outcome = co_await VPNRepairService::run(VPNRepairService::RepairSource::settings);
    isRepairing = false;
    post(RepairEnded{outcome == VPNRepairService::RepairOutcome::success});
}
