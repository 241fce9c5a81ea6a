#include "TAVIONE/account/ForgetAccountData.h"

#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVICore/protection/DNSBlockedSitesStore.h"
#include "TAVICore/protection/DNSProtectionDayStore.h"
#include "TAVICore/protection/DNSProtectionZuriruRules.h"

void forgetAccountData()
{
    OfflineAccountCache::clear();
    DNSProtectionZuriruRules::clear();
    DNSProtectionDayStore::clear();
    DNSBlockedSitesStore::wipe();
}
