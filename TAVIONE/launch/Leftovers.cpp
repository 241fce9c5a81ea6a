#include "TAVIONE/launch/Leftovers.h"

#include "Platform/defaults/Defaults.h"
#include "Platform/desktop/LoginItem.h"
#include "TAVICore/configurations/SubscriptionStore.h"
#include "TAVICore/events/ClientEventQueue.h"
#include "TAVICore/log/AppLogger.h"
#include "TAVICore/tunnel/AppGroupHygiene.h"
#include "TAVICore/tunnel/TunnelConfigFile.h"
#include "TAVICore/tunnel/ZuriruLifeRecord.h"
#include "TAVICore/tunnel/ZuriruLogFiles.h"
#include "TAVIONE/connection/VPNManager.h"
#include "TAVIONE/connection/config/ConfigCache.h"
#include "TAVIONE/connection/recovery/TunnelRecovery.h"
#include "TAVIONE/firstrun/FirstRunCoordinator.h"
#include "TAVIONE/signin/SignOut.h"

namespace {

void reportSilentDeaths()
{
    const auto deaths = takeUnreportedZuriruDeaths();
    if (deaths.count == 0)
        return;
    AppLogger::vpn.info("The tunnel's extension died silently %ld time(s) since the last report", deaths.count);
    ClientEventQueue::shared().track(
        {.event = "zuriru_died_silently", .reason = deaths.lastStopReason, .context = {{"count", deaths.count}}});
}

/// Nothing connects before the consent, so a tunnel's file without it is another installation's. The session stays.
void freshInstallCleanup()
{
    if (FirstRunCoordinator::shared().hasConsent || !TunnelConfigFile::read())
        return;
    AppLogger::app.info("A fresh installation over an old one: erasing what could raise its tunnel");
    VPNManager::shared().erasePersonalState();
}

void clearCachedConfigsOnce()
{
    constexpr auto key = "vpn_config_cache_cleared_v1";
    if (Defaults::standard().get(key, false) || SubscriptionStore::shared().hasPersonalConfigOnRecord())
        return;
    ConfigCache::erase();
    SubscriptionStore::shared().clearCachedConfigs();
    Defaults::standard().set(key, true);
}

/// Our setting follows the desktop's entry, and that is written anew, since an update may have moved the program. At
/// the first launch an entry is another installation's, and goes.
void syncStartAtLoginDefault()
{
    constexpr auto key = "startAtLogin";
    auto &item = LoginItem::shared();
    const bool starts = Defaults::standard().has(key) && item.isEnabled();
    Defaults::standard().set(key, starts);
    if (item.isEnabled())
        item.setEnabled(starts);
    AppLogger::app.info("syncStartAtLoginDefault: startAtLogin=%s", starts);
}

} // namespace

void Leftovers::tidy()
{
    moveZuriruLogsToDocuments();
    reportSilentDeaths();
    freshInstallCleanup();
    finishInterruptedSignOut();
    AppGroupHygiene::sweep();
    VPNManager::shared().recovery().resumeInterruptedStart();
    clearCachedConfigsOnce();
    syncStartAtLoginDefault();
}
