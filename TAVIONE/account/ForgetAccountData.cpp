#include "TAVIONE/account/ForgetAccountData.h"

#include "TAVICore/account/OfflineAccountCache.h"
#include "TAVIONE/protection/DNSProtectionModel.h"

void forgetAccountData()
{
    OfflineAccountCache::clear();
    DNSProtectionModel::shared().forget();
}
