/*
 * Keeps the list of configurations, the choice among them, their latency and the usage for one
 * screen. loadConfigs shows what is stored, then fetches the usage and builds the list again. Each
 * rebuild also makes sure of a choice, if the first row allows one. Usage is shared through the
 * store and the offline cache, while rows and latencies belong to this object.
 */
#include "TAVIONE/configurations/ConfigsViewModel.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/values/EnumTexts.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/account/AccountMessages.h"
#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEndpoint.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/usage/UsageAPI.h"
#include "TAVIONE/configurations/ZuriruProbeTarget.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/StoredConfig.h"
#include "TAVIONE/network/RawReachability.h"

constexpr auto selectedProtocolKey = "selectedProtocolId";

/// What the service last said, in this run or an earlier one.
static const std::optional<VPNUsageStats> &knownUsage()
{
    // The reference puts a cached value into the store, so the cache is read again only while
    // nothing is known.
    auto &usage = SubscriptionStore::shared().currentUsageStats;
    if (!usage)
        usage = OfflineAccountCache::load<VPNUsageStats>(OfflineAccountCache::accountUsage);
    return usage;
}

ConfigsViewModel::ConfigsViewModel() : selectedProtocolId_(Defaults::standard().get<QString>(selectedProtocolKey)) {}

TaskOwner::Started<void> ConfigsViewModel::loadConfigs()
{
    hasError_ = false;
    usageStats_ = knownUsage();
    rebuildConfigs();
    // The timer is also the loading flag. After 10 seconds isLoading turns false though the fetch
    // may go on, and hasError stays false until that ends.
    if (configs_.isEmpty()) {
        loadingLimit_ = Clock::shared().after(10s, [this] {
            loadingLimit_.reset();
            Q_EMIT changed();
        });
    }
    Q_EMIT changed();
    return tasks_.start([this]() -> Task<> {
        co_await loadUsageStats();
        rebuildConfigs();
        // A usage fetch that fails with an APIError is no error here: what counts is whether there
        // are rows.
        hasError_ = configs_.isEmpty();
        loadingLimit_.reset();
        Q_EMIT changed();
    });
}

Task<> ConfigsViewModel::loadUsageStats()
{
    const AccountEpoch asked;
    try {
        const auto usage = co_await api::fetchVPNUsageStats();
        // An answer that belongs to an earlier account is dropped, so it reaches neither the cache
        // nor the store.
        if (asked.isCurrent()) {
            OfflineAccountCache::save(usage, OfflineAccountCache::accountUsage);
            SubscriptionStore::shared().currentUsageStats = usage;
        }
    } catch (const APIError &error) {
        AppLogger::subscription.error("Failed to load usage stats: %@", error.what());
    }
    // Read again after a failure too, so the last known usage stays on show.
    usageStats_ = knownUsage();
}

void ConfigsViewModel::rebuildConfigs()
{
    configs_ = VPNConfig::rowsOf(SubscriptionStore::shared());
    // A choice holds only with a saved protocol and a chosen source that is still listed.
    // Otherwise the first row is taken, but not when it has no protocol.
    const bool isChosen = selectedProtocolId_
        && std::ranges::any_of(configs_, [](const VPNConfig &row) { return row.id == chosenSourceId(); });
    if (!isChosen && !configs_.isEmpty() && !configs_.first().protocols.isEmpty())
        selectProtocol(configs_.first().protocols.first().id, configs_.first().id);
}

void ConfigsViewModel::selectProtocol(const QString &protocolId, const QString &profileId)
{
    selectedProtocolId_ = protocolId;
    Defaults::standard().set(selectedProtocolKey, protocolId);
    chooseSource(profileId);
    Q_EMIT changed();
}

TaskOwner::Started<void> ConfigsViewModel::measurePings()
{
    isPingRunning_ = true;
    Q_EMIT changed();
    return tasks_.start(measure());
}

/// There is one protocol. A tunnel that is up knows its latency better than a probe through it.
Task<> ConfigsViewModel::measure()
{
    const auto &vpn = VPNManager::shared();
    const auto id = textOf(vpn.selectedProtocol.get());
    if (vpn.status.get() != VPNStatus::connected) {
        // value(0) gives an empty endpoint instead of failing when the list has none.
        const auto target = ZuriruProbeTarget::resolve(builtInServiceEndpoints().value(0).domain, 8444);
        const int ms = co_await measureTCPPing(target.host, target.port, 5s);
        pingResults_[id] = ms;
    } else if (const int ms = vpn.currentPingMs(); ms >= 0) {
        pingResults_[id] = ms;
    } else {
        // A tunnel that is up without a latency yet means unknown, so the entry goes instead of
        // showing as no answer.
        pingResults_.remove(id);
    }
    isPingRunning_ = false;
    Q_EMIT changed();
}

void ConfigsViewModel::deleteConfig(const QString &id)
{
    const auto row = std::ranges::find(configs_, id, &VPNConfig::id);
    // The row of pasted links stands for all of them, so deleting it clears them all. An unknown
    // id or a row that can't be deleted changes nothing in the store.
    if (row != configs_.end() && row->configType == ConfigType::thirdParty)
        SubscriptionStore::shared().clearThirdPartyConfigs();
    else if (row != configs_.end() && row->isDeletable)
        SubscriptionStore::shared().removeSubscription(id);
    loadConfigs();
}

void ConfigsViewModel::setObserving(bool observing)
{
    // Cleared first, so that a repeated call with true doesn't observe everything twice.
    observations_.clear();
    if (!observing)
        return;
    const auto reload = [this] { loadConfigs(); };
    observations_.push_back(observe<SubscriptionUpdated>(reload));
    observations_.push_back(observe<UserDidLogout>(reload));
    observations_.push_back(observe<AccountIdentitySwitched>(reload));
    // A new choice changes no row's content, so announcing it is enough and no fetch is needed.
    observations_.push_back(observe<SourceChosen>([this] { Q_EMIT changed(); }));
}
