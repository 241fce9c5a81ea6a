#include "TAVIONE/signin/ForgetAccountData.h"

#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/notifications/NotificationPermissionReporter.h"
#include "TAVIONE/bypass/BypassSettingsManager.h"
#include "TAVIONE/bypass/SiteIconStore.h"
#include "TAVIONE/chat/AIChatViewModel.h"
#include "TAVIONE/notifications/NotificationManager.h"
#include "TAVIONE/protection/DNSProtectionModel.h"
#include "TAVIONE/statistics/StatisticsDiskCache.h"
#include "TAVIONE/widget/VPNWidgetSnapshotWriter.h"

void forgetAccountData()
{
    OfflineAccountCache::clear();
    NotificationManager::shared().forgetHistory();
    NotificationPermissionReporter::clearCache();
    DNSProtectionModel::shared().forget();
    StatisticsDiskCache::forget();
    VPNWidgetSnapshotWriter::shared().forget();
    BypassSettingsManager::shared().forget();
    SiteIconStore::shared().purgeUserIcons();
    AIChatViewModel::shared().forget();
}
