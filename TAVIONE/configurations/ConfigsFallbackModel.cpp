/*
 * Runs a repair that is held in a shared place rather than by the model, so a model made later can
 * join one still running. repair stores the new task there and follow waits for it, then sets the
 * alert, the counters and the busy state in one change.
 */
#include "TAVIONE/configurations/ConfigsFallbackModel.h"

#include "Platform/tasks/Timing.h"
#include "Platform/texts/Texts.h"
#include "Platform/world/World.h"
#include "TAVICore/brand/BrandConfig.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVIONE/configurations/VPNConfig.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/ProtectedSource.h"
#include "TAVIONE/connection/restricted/VPNRepairService.h"
#include "TAVIONE/signin/AuthAdapter.h"

namespace {

// The kind is kept beside the task so that a model joining later shows the right progress and
// result text.
struct LatestRepair {
    Task<bool> task;
    bool clearsCache = false;
};

LatestRepair &latest()
{
    return World::shared<LatestRepair>();
}

bool isListEmpty()
{
    return VPNConfig::rowsOf(SubscriptionStore::shared()).isEmpty();
}

/// A repair has worked only when there is something to list.
Task<bool> runRepair(bool clearsCache)
{
    if (clearsCache) {
        AuthAdapter::clearConfigurationCaches();
        co_await sleep(0.5s);
    }
    const bool isRepaired = co_await VPNRepairService::run(VPNRepairService::RepairSource::configsFallback)
        == VPNRepairService::RepairOutcome::success;
    // The repair fetches a configuration only along with a sign-in, and without one leaves the service channel up.
    if (!isListEmpty() || !(isRepaired || VPNManager::shared().isOnServiceChannel()))
        co_return isRepaired;
    co_await fetchProtectedSource();
    co_return !isListEmpty();
}

} // namespace

ConfigsFallbackModel::ConfigsFallbackModel() : isBusy_(latest().task.isRunning())
{
    if (isBusy_)
        tasks_.start(follow());
}

bool ConfigsFallbackModel::isRepairing() const
{
    return isBusy_ && !latest().clearsCache;
}

bool ConfigsFallbackModel::isClearingCache() const
{
    return isBusy_ && latest().clearsCache;
}

QString ConfigsFallbackModel::telegramURL()
{
    return BrandConfig::current().telegramURL.toString(QUrl::FullyEncoded);
}

QString ConfigsFallbackModel::websiteHelpURL()
{
    return BrandConfig::current().websiteURL.toString(QUrl::FullyEncoded);
}

void ConfigsFallbackModel::repair(bool clearsCache)
{
    // A second press during a repair does nothing.
    if (std::exchange(isBusy_, true))
        return;
    // follow reads latest(), so the new repair has to be stored before follow starts.
    latest() = {start(runRepair(clearsCache)), clearsCache};
    tasks_.start(follow());
    Q_EMIT changed();
}

Task<> ConfigsFallbackModel::follow()
{
    // A copy, since latest() may hold another repair by the time this one ends, and the text must
    // fit the one awaited.
    const auto repair = latest();
    if (co_await repair.task) {
        resultAlert_ = repair.clearsCache ? localized("configs_fallback_clear_cache_success")
                                          : localized("settings_repair_success");
        ++successes_;
    } else {
        resultAlert_ =
            repair.clearsCache ? localized("configs_fallback_clear_cache_failed") : localized("settings_repair_failed");
        repairFailed_ = true;
    }
    isBusy_ = false;
    Q_EMIT changed();
}
