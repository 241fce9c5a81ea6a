#include "TAVIONE/connection/flow/ConfigChoice.h"

#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/catalogue/VPNEntries.h"
#include "TAVICore/events/AnomalyReporter.h"
#include "TAVICore/events/ErrorReason.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/VPNManagerError.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/flow/ConnectFlow.h"
#include "TAVIONE/connection/location/VPNLocationService.h"
#include "TAVIONE/connection/reports/ConnectReporter.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"
#include "TAVIONE/network/EndpointResolver.h"

ConfigChoice::ConfigChoice(VPNManager &manager, const ConnectRequest &request, std::function<void()> throwIfUnwanted)
    : manager_(manager),
      request_(request),
      throwIfUnwanted_(std::move(throwIfUnwanted)),
      isStale_(!request.profileSubscriptionUrl && VPNLocationService::shared().configsStaleSinceLocationChange)
{
}

Task<ChosenConfig> ConfigChoice::choose(std::optional<EntryPick> pick)
{
    if (pick) {
        AppLogger::vpn.info("Connecting on entry %ld of the stored entries block v%ld (%s)", pick->entryId,
                            pick->version, pick->from);
        VPNLocationService::shared().configsStaleSinceLocationChange = false;
        co_return {pick->uri, pick->from};
    }
    // Only a fresh configuration brings a block of entries along.
    const bool lacksEntries =
        !request_.profileSubscriptionUrl && VPNEntries::shared().enabled && !hasStoredEntriesBlock();
    const bool skipsCache = lacksEntries || isStale_;
    if (const auto chosen = skipsCache ? std::nullopt : cached())
        co_return *chosen;

    std::exception_ptr error;
    try {
        co_return co_await fresh();
    } catch (const TaskCancelled &) {
        throw;
    } catch (...) {
        error = std::current_exception();
    }
    throwIfUnwanted_();
    co_return co_await fallBack(error, skipsCache);
}

bool ConfigChoice::mayUse(const std::optional<QString> &config) const
{
    return config && (request_.serviceChannelAuthorized || !isServiceAccountConfig(*config));
}

std::optional<ChosenConfig> ConfigChoice::cached() const
{
    const auto config = configText(request_.profileSubscriptionUrl);
    if (!config)
        return std::nullopt;
    if (!mayUse(config) && !ServiceChannelGate::allows(ServiceChannelGate::Purpose::connectFallback)) {
        AppLogger::vpn.error("connect(): cached config is the SERVICE account and the gate refused — fetching the "
                             "person's own instead");
        return std::nullopt;
    }
    AppLogger::vpn.info("Using cached config from SubscriptionStore (%ld chars)", config->size());
    if (!request_.isLocationSwitch)
        manager_.config().cache.refreshConfigCacheInBackground(request_.profileSubscriptionUrl);
    return ChosenConfig{*config, "cache"};
}

Task<ChosenConfig> ConfigChoice::fresh()
{
    AppLogger::vpn.info("No cached config — fetching from API...");
    auto &config = manager_.config();
    const auto &url = request_.profileSubscriptionUrl;
    auto served = url ? std::nullopt : config.takePrefetchedSwitchConfig();
    const QString source = served ? "prefetched" : "fetch";
    if (served)
        AppLogger::vpn.info("Using the location's config fetched before the tunnel was dropped");
    else if (url)
        served = co_await config.loadConfig(*url);
    else
        served = co_await config.fetchVPNConfig("connect_" + manager_.reporter().connectTrigger());
    throwIfUnwanted_();

    // The stored configuration is the next connect's, and stays stale until it is one of the chosen location.
    if (!url) {
        if (storedPersonalConfig())
            storePersonalConfig(served->config);
        else
            TrustZuriruConfig::storeEntryDNS(served->config);
        VPNLocationService::shared().configsStaleSinceLocationChange = false;
        VPNLocationService::dropPendingAssignment(
            "connect() fetched a fresh config — it is newer than any pending assignment");
    }
    co_return {.config = served->config, .source = source, .wasFetched = true, .servedGroup = served->servedGroup};
}

/// Whether a configuration leads to the chosen location, unless that has just failed.
bool ConfigChoice::leadsToChoice(const QString &config) const
{
    const auto &locations = VPNLocationService::shared();
    const auto chosen = locations.explicitSelection();
    return chosen && chosen == locations.group(configHost(config)) && !manager_.entries().trial.hasTried(chosen);
}

Task<ChosenConfig> ConfigChoice::fallBack(std::exception_ptr error, bool hasSkippedCache)
{
    AppLogger::vpn.error("API config fetch failed: %s — trying local fallbacks", error);
    manager_.flow().lastConnectConfigFetch = {reasonOf(error), manager_.config().lastConfigFetchStep()};

    const auto file = request_.profileSubscriptionUrl ? std::nullopt : ConfigCache::read();
    const auto own = configText(request_.profileSubscriptionUrl);
    // The stored configuration may still be an older choice's, and the file this one's.
    const bool isFileCloser = mayUse(file) && leadsToChoice(*file) && !leadsToChoice(own.value_or(""));
    if (hasSkippedCache && mayUse(own) && !isFileCloser) {
        AppLogger::vpn.error("Fresh config did not arrive — falling back to the person's own cached config "
                             "(stale-location or no entries block)");
        co_return {*own, isStale_ ? "stale" : "cache"};
    }
    if (mayUse(file)) {
        AppLogger::vpn.info("Using file-cached TrustZuriru config (%ld chars)", file->size());
        co_return {*file, "file"};
    }
    if (storedPersonalConfig() || request_.profileSubscriptionUrl) {
        AnomalyReporter::report("config_fetch_failed_own_config_kept");
        AppLogger::vpn.error("Config fetch failed and this account has its OWN config — refusing to swap onto the "
                             "service account");
        std::rethrow_exception(error);
    }
    if (!ServiceChannelGate::mayChange(error))
        std::rethrow_exception(error);
    co_return co_await serviceChannel(error);
}

Task<ChosenConfig> ConfigChoice::serviceChannel(std::exception_ptr error)
{
    const bool isAllowed = ServiceChannelGate::allows(ServiceChannelGate::Purpose::connectFallback);
    if (!isAllowed && !ServiceChannelGate::allowsConfigLost(error)) {
        AnomalyReporter::report("config_fetch_failed_gate_refused", {{"reason", reasonOf(error)}});
        manager_.raisePersonalConfigSheet();
        throw VPNManagerError(VPNManagerError::personalConfigUnavailable);
    }
    if (const auto endpoint = co_await EndpointResolver::shared().resolve()) {
        AppLogger::vpn.info("Using resolved endpoint: %s", endpoint->domain);
        co_return {.config = serviceChannelConfig(*endpoint), .source = "resolved", .isConfigLost = !isAllowed};
    }
    AppLogger::vpn.info("Using BUNDLED TrustZuriru config (all endpoints unreachable)");
    co_return {.config = builtInServiceChannelConfig(), .source = "bundled", .isConfigLost = !isAllowed};
}
