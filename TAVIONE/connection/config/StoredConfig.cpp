#include "TAVIONE/connection/config/StoredConfig.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/values/Messages.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/ConfigLink.h"
#include "TAVICore/tunnel/ServiceChannel.h"
#include "TAVICore/tunnel/TrustZuriruConfig.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"

static constexpr auto chosenSourceKey = "selectedProfileId";

static std::optional<QString> firstOf(const std::optional<StoredSubscription> &source, bool (*fits)(const QString &))
{
    const auto configs = source ? source->configStrings : QStringList();
    const auto found = std::ranges::find_if(configs, fits);
    return found == configs.end() ? std::nullopt : std::optional(*found);
}

std::optional<QString> storedPersonalConfig()
{
    return firstOf(SubscriptionStore::shared().getProtectedSubscription(), isPersonalConfig);
}

void storePersonalConfig(const QString &config)
{
    if (!isPersonalConfig(config)) {
        AppLogger::vpn.error("Not stored: the configuration is not a person's");
        return;
    }
    TrustZuriruConfig::storeEntryDNS(config);
    auto &store = SubscriptionStore::shared();
    auto source = store.getProtectedSubscription();
    if (!source)
        source = store.addSubscription({}, brandTitle(), true, false);
    // The service account's link holds a password, and is of no use now. The service will name the right address.
    if (isServiceAccountConfig(source->url))
        source->url.clear();
    source->configStrings = {config};
    store.updateSubscription(*source);
    savePersonalConfigForOnDemand(config);
}

void savePersonalConfigForOnDemand(const QString &config)
{
    if (isPersonalConfig(config) && !cachePersonalConfig(TrustZuriruConfig::addingStoredEntryCredentials(config)))
        AppLogger::vpn.error("The keychain did not take the personal config — leaving the service channel may fail");
}

std::optional<QString> chosenSourceId()
{
    return Defaults::standard().get<QString>(chosenSourceKey);
}

void chooseSource(const QString &id)
{
    if (id == chosenSourceId())
        return;
    Defaults::standard().set(chosenSourceKey, id);
    post(SourceChosen{});
}

std::optional<QString> selectedProfileURL()
{
    const auto id = chosenSourceId();
    for (const auto &source : SubscriptionStore::shared().getImportedSubscriptions()) {
        if (source.id == id)
            return source.url;
    }
    return {};
}

std::optional<QString> configText(const std::optional<QString> &profile)
{
    auto &store = SubscriptionStore::shared();
    if (!profile) {
        const auto personal = storedPersonalConfig();
        return personal ? personal : firstOf(store.getProtectedSubscription(), isConfigLink);
    }
    if (isConfigLink(*profile))
        return profile;
    const auto &sources = store.subscriptions().get();
    const auto source = std::ranges::find(sources, *profile, &StoredSubscription::url);
    return source == sources.end() ? std::nullopt : firstOf(*source, isConfigLink);
}

bool zuriruMarkerPointsAtServiceChannel()
{
    const auto config = appGroupZuriruConfig();
    return config.isEmpty() || isServiceAccountConfig(config);
}
