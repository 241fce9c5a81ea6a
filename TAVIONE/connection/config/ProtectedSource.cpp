#include "TAVIONE/connection/config/ProtectedSource.h"

#include "Platform/tasks/Timing.h"
#include "TAVICore/account/AccountEpoch.h"
#include "TAVICore/api/APIError.h"
#include "TAVICore/brand/BrandNames.h"
#include "TAVICore/brand/ServiceAccount.h"
#include "TAVICore/configurations/SubscriptionAPI.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/connection/VPNConfigAPI.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVIONE/connection/config/PersonalConfig.h"
#include "TAVIONE/connection/entries/EntryChooser.h"
#include "TAVIONE/connection/restricted/RestrictedAreaBootstrap.h"
#include "TAVIONE/connection/restricted/ServiceChannelGate.h"

void ensureProtectedSource()
{
    if (ServiceAccount::exists() && !SubscriptionStore::shared().getProtectedSubscription()
        && ServiceChannelGate::allows(ServiceChannelGate::Purpose::signIn))
        RestrictedAreaBootstrap::ensureBuiltInServiceSource();
}

Task<> upgradeProtectedSubscriptionFromAPI()
{
    if (!SubscriptionStore::shared().getProtectedSubscription())
        co_return;
    if (hasStoredEntriesBlock()) {
        AppLogger::subscription.info(
            "macOS upgradeProtectedSubscriptionFromAPI: entries block ready — no direct /vpn/config");
        co_return;
    }
    co_await fetchProtectedSource();
}

Task<std::exception_ptr> fetchProtectedSource()
{
    const AccountEpoch asked;
    const auto pick = latestPick();
    std::optional<QString> url;
    QStringList configs;
    try {
        url = (co_await withTimeout(5s, api::fetchVPNConfig())).subscriptionUrl;
        if (!url)
            throw APIError(APIError::InvalidResponse);
        configs = co_await api::fetchSubscriptionConfigs(*url);
    } catch (const std::exception &) {
        // When only the address has come, the next refresh fetches the configurations from there.
        if (!url) {
            AppLogger::subscription.info("macOS: API config fetch failed — keeping bundled config");
            co_return std::current_exception();
        }
    }
    if (!asked.isCurrent())
        co_return std::make_exception_ptr(TaskCancelled());
    auto &store = SubscriptionStore::shared();
    auto source = store.getProtectedSubscription();
    if (!source)
        source = store.addSubscription(*url, brandTitle(), true, false);
    source->url = *url;
    if (!configs.isEmpty() && pick == latestPick())
        source->configStrings = configs;
    store.updateSubscription(*source);
    AppLogger::subscription.info("macOS: upgraded protected subscription from API");
    co_return nullptr;
}
